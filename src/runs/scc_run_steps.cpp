#include <algorithm>
#include <utility>

#include "core/dates.h"
#include "core/desktop_failure.h"
#include "core/identifiers.h"
#include "core/text.h"
#include "research/capture_record.h"
#include "research/query_plan.h"
#include "research/record_fields.h"
#include "research/research_request.h"
#include "runs/scc_run_cause.h"
#include "runs/scc_run_record.h"

/// All that changes a run, and with it `status`.
namespace velmor {
namespace {

using Status = SCCRunRecord::Status;

const SCCRunRecord::Error kPaused{"user_paused", "Paused. Resume to continue with the same search plan."};

bool isRefused(const std::string& code) {
  return SCCRunCause::named(code).then == SCCRunCause::Then::isRefused;
}

Json progressOf(const std::string& stage, std::size_t completedQueries, std::size_t totalQueries) {
  return {{"stage", stage}, {"completedQueries", completedQueries}, {"totalQueries", totalQueries}};
}

/// What the service hears of a run that stopped.
Json controlMessage(const SCCRunRecord& record, const std::string& code) {
  const auto status = record.status();
  if (status == Status::paused || status == Status::needsConnection) {
    return {{"action", "progress"},
            {"body",
             {{"contract_version", 2},
              {"stage", status == Status::paused ? "paused" : "needs_attention"},
              {"completed_queries", record.completedQueries()},
              {"total_queries", std::max<std::size_t>(record.queries().size(), 1)}}}};
  }
  return {{"action", "fail"}, {"body", {{"contract_version", 2}, {"code", SCCRunCause::named(code).told}}}};
}

}  // namespace

// Its way to the findings

void SCCRunRecord::beginPlanning() { updateRun({.status = Status::planning, .stage = "sign_in"}); }

void SCCRunRecord::askForPlan() {
  fields_[kPlanningSent] = true;
  updateRun({.status = Status::planning, .stage = "planning"});
}

void SCCRunRecord::takePlan(const std::string& serverID, const Json& plan) {
  run()["serverRunId"] = serverID;
  if (!plan.is_null()) fields_[kPlan] = SCCRunPolicy::validatedPlan(plan);
}

void SCCRunRecord::beginSearching() {
  SCCRunPolicy::validatedPlan(plan());
  // An earlier version told judgements apart less well.
  const auto isOutdated = [](const Result& found) {
    return optionalInteger(*found, "identity_version") != 1;
  };
  if (std::ranges::any_of(results_, isOutdated)) results_.clear();
  if (results_.size() > queries().size()) throw DesktopFailure::invalidInput();
  fields_.erase(kExecuting);
  setProgress("searching");
  updateRun({.status = Status::running});
}

void SCCRunRecord::showStage(const std::string& stage) { updateRun({.stage = stage}); }

void SCCRunRecord::beginSearch() {
  fields_[kExecuting] = currentQueryID().value();
  setProgress("searching");
}

bool SCCRunRecord::showSources(const Json& snapshot) {
  const auto stage = optionalText(snapshot, "stage");
  if (stage != "reading" && stage != "checking") return false;
  const auto count = [&](const char* key, std::int64_t most) {
    return std::clamp<std::int64_t>(optionalInteger(snapshot, key).value_or(0), 0, most);
  };
  constexpr int kMostSources = 5;
  const auto total = count("totalSources", kMostSources);
  const Json before = objectAt(run(), "progress");
  setProgress(*stage);
  run()["progress"].update({{"totalSources", total},
                            {"currentSource", count("currentSource", total)},
                            {"completedSources", count("completedSources", total)}});
  return run()["progress"] != before;
}

void SCCRunRecord::endSearch(Result result) {
  fields_.erase(kExecuting);
  results_.push_back(std::move(result));
  setProgress("checking");
}

void SCCRunRecord::publish(const Findings& findings, bool completes, Clock::Date now) {
  if (completes) run()["status"] = "completed";
  run()["capture"] = {{"kind", captures::kKind}, {"id", id()}, {"surface", captures::kFindingsSurface}};
  run()["resultCount"] = findings.paragraphs;
  run()["sourceCount"] = findings.sources;
  // One that was resumed meanwhile reports when it ends.
  if (goesOn()) return;

  run()["finishedAt"] = isoText(now);
  run()["syncStatus"] = "pending";
  run()["progress"] = progressOf("saved", findings.completedQueries, findings.totalQueries);
  fields_.erase(kControl);
  fields_[kReport] = {
      {"contract_version", 2},
      {"paragraph_count", findings.paragraphs},
      {"source_count", findings.sources},
      {"completed_queries", findings.completedQueries},
      {"total_queries", findings.totalQueries},
      {"partial", status() != Status::completed || findings.completedQueries < findings.totalQueries}};
  dropMatches();
}

bool SCCRunRecord::dropMatches() {
  if (status() != Status::completed) return false;
  bool hadAny = false;
  for (Result& found : results_) {
    if (objectsAt(*found, "matches").empty()) continue;
    hadAny = true;
    Json rest = {{"matches", Json::array()}};
    for (const auto* key : {"queryId", "identity_version", "warnings"}) {
      if (found->contains(key)) rest[key] = found->at(key);
    }
    found = result(std::move(rest));
  }
  return hadAny;
}

// What comes between

void SCCRunRecord::askForSkip(SkipReason reason) {
  fields_[kSkip] = {{"queryId", currentQueryID().value()},
                    {"reason", reason == SkipReason::timeout ? "timeout" : "user"}};
}
std::optional<std::string> SCCRunRecord::skipWish() const {
  return optionalText(objectAt(fields_, kSkip), "queryId");
}
void SCCRunRecord::dropSkipWish() { fields_.erase(kSkip); }

bool SCCRunRecord::fulfilSkipWish() {
  const auto current = currentQueryID();
  const Json wish = objectAt(fields_, kSkip);
  dropSkipWish();
  if (!current || optionalText(wish, "queryId") != current) return false;

  const bool tookTooLong = optionalText(wish, "reason") == "timeout";
  results_.push_back(result(
      {{"queryId", *current},
       {"identity_version", 1},
       {"skipped", true},
       {"matches", Json::array()},
       {"warnings", {ofCurrentSearch(tookTooLong ? "took too long and was skipped." : "was skipped.")}}}));
  for (const auto* outdated : {kExecuting, kControl, kReport}) fields_.erase(outdated);
  run().erase("finishedAt");
  setProgress("queued");
  requeue();
  return true;
}

void SCCRunRecord::pauseByPerson() {
  fields_[kPausedByPerson] = true;
  fields_.erase(kExecuting);
  updateRun({Status::paused, kPaused, "paused"});
}

void SCCRunRecord::cancel(Clock::Date now) {
  for (const auto* over : {kSkip, kPausedByPerson, kExecuting}) fields_.erase(over);
  const auto& cause = SCCRunCause::named("cancelled");
  const Error error{std::string(cause.code), cause.textAfter(carriedOut())};
  end({.status = Status::cancelled, .error = error}, now);
}
void SCCRunRecord::withdraw(Clock::Date now) {
  fields_[kWithdrawn] = true;
  cancel(now);
}

void SCCRunRecord::stop(Status status, const Error& error, Clock::Date now) {
  end({status, error, status == Status::needsConnection ? "needs_attention" : "paused"}, now);
  if (SCCRunCause::named(error.code).then == SCCRunCause::Then::beginsAnew) results_.clear();
}

void SCCRunRecord::endPlanning(const Json& reply) {
  fields_[kPlanningEnded] = true;
  if (reply.is_null()) return;
  fields_.erase(kPlanningSent);
  const auto serverID = optionalText(reply, "run_id");
  if (serverID && isUuid(*serverID)) run()["serverRunId"] = *serverID;
  if (optionalFlag(objectAt(reply, "billing"), "refunded") == false) fields_[kRefund] = true;
}

void SCCRunRecord::requeue() { updateRun({.status = Status::queued}); }

void SCCRunRecord::resume(const Json& request) {
  finalizeRejectedRun();
  if (plan().is_null() && request.contains("quoted_credits")) {
    fields_[kInput]["quoted_credits"] = request["quoted_credits"];
  }
  for (const auto* over : {kWithdrawn, kPausedByPerson}) fields_.erase(over);
  updateRun({.status = Status::queued, .stage = "queued"});
}

void SCCRunRecord::restart() {
  if (goesOn()) run()["status"] = "queued";
  finalizeRejectedRun();
}

void SCCRunRecord::bind(const Json& parent) {
  run()["parent"] = SCCRunPolicy::resumedContext(std::as_const(*this).parent(), parent);
}

void SCCRunRecord::updateRun(const Update& update) {
  Json& changed = run();
  if (update.status) changed["status"] = namesOf(Status{}).at(static_cast<std::size_t>(*update.status));
  if (update.error) {
    changed["error"] = {{"code", update.error->code}, {"message", update.error->message}};
  } else {
    changed.erase("error");
  }
  Json& progress = changed["progress"];
  if (!progress.is_object()) progress = Json::object();
  if (update.stage) progress["stage"] = *update.stage;
  progress["completedQueries"] = completedQueries();
}

void SCCRunRecord::setProgress(const std::string& stage) {
  run()["progress"] = progressOf(stage, completedQueries(), queries().size());
}

void SCCRunRecord::end(const Update& update, Clock::Date now) {
  const bool hadEnded = hasEnded();
  updateRun(update);
  if (hasEnded()) run()["finishedAt"] = isoText(now);
  finalizeRejectedRun();
  if (hadEnded || isRefused(update.error->code)) return;

  if (!is(kPlanningSent) && queries().empty()) {
    fields_.erase(kControl);
    return;
  }
  fields_[kControl] = controlMessage(*this, update.error->code);
  run()["syncStatus"] = "pending";
}

void SCCRunRecord::finalizeRejectedRun() {
  if (!isRefused(lowerCased(errorCode()))) return;
  for (const auto* owed : {kPlanningEnded, kRefund, kControl, kReport}) fields_.erase(owed);
  if (status() != Status::cancelled) run()["status"] = "failed";
  run()["syncStatus"] = "synced";
}

}  // namespace velmor
