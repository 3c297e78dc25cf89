#include "runs/scc_run_record.h"

#include <algorithm>
#include <utility>

#include "core/dates.h"
#include "core/outcome.h"
#include "core/worker.h"
#include "research/record_fields.h"
#include "research/research_request.h"
#include "research/vocabulary.h"
#include "runs/scc_run_cause.h"

namespace velmor {
namespace {

using Status = SCCRunRecord::Status;

constexpr auto kNames = namesOf(Status{});

bool wasSkipped(const SCCRunRecord::Result& found) { return optionalFlag(*found, "skipped") == true; }

}  // namespace

Status SCCRunRecord::statusIn(const Json& summary) {
  const auto* name = std::ranges::find(kNames, optionalText(summary, "status").value_or(""));
  return static_cast<Status>(name - kNames.begin());
}

SCCRunRecord::Result SCCRunRecord::result(Json found) {
  return {new Json(std::move(found)),
          [](const Json* released) { WorkerPool::shared().add([released] { delete released; }); }};
}

// Making and keeping

SCCRunRecord SCCRunRecord::queued(const Json& input, const std::string& ownerId, Clock::Date now) {
  const auto date = isoText(now);
  SCCRunRecord record;
  Json& run = record.run() = {{"contract_version", 2},
                              {"findingsVersion", 1},
                              {"id", input.at("submission_id")},
                              {"ownerId", ownerId},
                              {"query", input.at("query")},
                              {"mode", input.at("mode")},
                              {"status", "queued"},
                              {"revision", 0},
                              {"createdAt", date},
                              {"updatedAt", date},
                              {"syncStatus", "synced"}};
  if (input.contains("parent")) run["parent"] = input["parent"];
  record.fields_[kInput] = input;
  record.setProgress("queued");
  return record;
}

std::optional<SCCRunRecord> SCCRunRecord::fromStored(Json stored, const std::string& ownerId) {
  SCCRunRecord record;
  record.fields_ = std::move(stored);
  const Json& run = std::as_const(record).run();
  if (!optionalText(run, "id") || optionalText(run, "ownerId") != ownerId) return std::nullopt;
  if (!attempt([&] { SCCRunPolicy::validatedRequest(record.fields_.at(kInput)); })) return std::nullopt;

  if (objectsAt(record.fields_, kResults).is_array()) {
    for (Json& found : record.fields_[kResults]) record.results_.push_back(result(std::move(found)));
  }
  record.fields_.erase(kResults);
  record.restart();
  return record;
}

Json SCCRunRecord::toStored() const {
  Json stored = fields_;
  Json& all = stored[kResults] = Json::array();
  for (const auto& found : results_) all.push_back(*found);
  return stored;
}

void SCCRunRecord::revise(Clock::Date now) {
  run()["revision"] = optionalInteger(run(), "revision").value_or(0) + 1;
  run()["updatedAt"] = isoText(now);
}

// What is known

const Json& SCCRunRecord::run() const { return objectAt(fields_, kRun); }
Json& SCCRunRecord::run() {
  Json& run = fields_[kRun];
  if (!run.is_object()) run = Json::object();
  return run;
}
bool SCCRunRecord::is(const char* flag) const { return optionalFlag(fields_, flag) == true; }

std::string SCCRunRecord::id() const { return run().at("id"); }
const Json& SCCRunRecord::input() const { return objectAt(fields_, kInput); }
const Json& SCCRunRecord::plan() const { return objectAt(fields_, kPlan); }
const Json& SCCRunRecord::queries() const { return objectsAt(plan(), "queries"); }
const Json& SCCRunRecord::parent() const { return objectAt(run(), "parent"); }
std::optional<std::string> SCCRunRecord::serverID() const { return optionalText(run(), "serverRunId"); }
std::string SCCRunRecord::errorCode() const {
  return optionalText(objectAt(run(), "error"), "code").value_or("");
}
std::string SCCRunRecord::createdAt() const { return optionalText(run(), "createdAt").value_or(""); }
std::string SCCRunRecord::finishedAt() const { return optionalText(run(), "finishedAt").value_or(""); }

std::string SCCRunRecord::stage() const {
  const Json& progress = objectAt(run(), "progress");
  auto text =
      optionalText(run(), "status").value_or("") + ", " + optionalText(progress, "stage").value_or("");
  for (const auto& [key, value] : progress.items()) {
    if (value.is_number()) text += ", " + key + " " + value.dump();
  }
  return text;
}

std::size_t SCCRunRecord::carriedOut() const {
  return results_.size() - std::ranges::count_if(results_, &wasSkipped);
}

std::optional<std::string> SCCRunRecord::currentQueryID() const {
  if (results_.size() >= queries().size()) return std::nullopt;
  return optionalText(queries()[results_.size()], "id");
}

std::string SCCRunRecord::ofCurrentSearch(const char* whatHappened) const {
  return "The search “" + optionalText(queries().at(results_.size()), "query").value_or("") + "” " +
         whatHappened;
}

Json SCCRunRecord::summary() const {
  Json summary = run();
  Json& progress = summary["progress"];
  if (!progress.is_object()) progress = Json::object();
  // Earlier versions counted those that were skipped, too.
  if (status() == Status::completed) progress["completedQueries"] = carriedOut();
  progress["canSkipSearch"] = canSkipSearch();
  progress["canResume"] = canResume();
  if (fields_.contains(kSkip)) progress["stage"] = "skipping";
  progress.erase("queryId");
  if (const auto current = currentQueryID()) progress["queryId"] = *current;
  return summary;
}

Json SCCRunRecord::heading() const {
  Json heading = {{"runId", id()}, {"query", run().at("query")}, {"mode", run().at("mode")}};
  if (run().contains("findingsVersion")) heading["findingsVersion"] = run()["findingsVersion"];
  if (!parent().is_null()) heading["parent"] = parent();
  return heading;
}

Json SCCRunRecord::planningBody() const {
  Json body = {
      {"contract_version", 2},        {"knowledge_base", "scc"},    {"execution_client", "macos_desktop"},
      {"query", input().at("query")}, {"mode", input().at("mode")}, {"idempotency_key", id()}};
  const auto copy = [&body](const Json& from, const char* key, const char* as) {
    if (from.contains(key)) body[as] = from[key];
  };
  copy(input(), "case_id", "case_id");
  copy(input(), "workspace_id", "workspace_id");
  const Json& parent = objectAt(input(), "parent");
  if (optionalText(parent, "surface") == "ask_v2") {
    copy(parent, "turnId", "ask_turn_id");
    copy(input(), "quoted_credits", "quoted_credits");
  }
  return body;
}

bool SCCRunRecord::goesOn() const {
  return status() == Status::queued || status() == Status::planning || status() == Status::running;
}
bool SCCRunRecord::hasEnded() const {
  constexpr auto kEnded = SCCRunPolicy::kTerminalStatuses;
  return std::ranges::find(kEnded, optionalText(run(), "status").value_or("")) != kEnded.end();
}
bool SCCRunRecord::isAutoPaused() const { return status() == Status::paused && !isPausedByPerson(); }
bool SCCRunRecord::isPausedByPerson() const { return is(kPausedByPerson); }
bool SCCRunRecord::isWithdrawn() const { return status() == Status::cancelled && is(kWithdrawn); }
bool SCCRunRecord::hasFindings() const { return run().contains("capture"); }

bool SCCRunRecord::isSearching(const std::string& queryID) const {
  return status() == Status::running && optionalText(fields_, kExecuting) == queryID;
}
bool SCCRunRecord::hasSkipped(const std::string& queryID) const {
  return std::ranges::any_of(results_, [&](const Result& found) {
    return optionalText(*found, "queryId") == queryID && wasSkipped(found);
  });
}

bool SCCRunRecord::canSkipSearch() const {
  const auto current = currentQueryID();
  if (fields_.contains(kSkip) || is(kPlanningEnded) || !current) return false;
  if (status() == Status::running) return isSearching(*current);
  return (status() == Status::failed || status() == Status::partial) &&
         SCCRunCause::named(errorCode()).then == SCCRunCause::Then::canSkip;
}
bool SCCRunRecord::canPause(const std::string& queryID) const {
  return status() == Status::running && canSkipSearch() && currentQueryID() == queryID &&
         optionalText(parent(), "surface") == "ask_v2";
}
bool SCCRunRecord::canResume() const {
  return !goesOn() && status() != Status::completed && status() != Status::unknown && !is(kPlanningEnded);
}

// What the service is owed

const Json& SCCRunRecord::owed(Message message) const { return objectAt(fields_, keyOf(message)); }

bool SCCRunRecord::settle(Message message, const Json& sent) {
  if (owed(message) != sent) return false;
  fields_.erase(keyOf(message));
  run()["syncStatus"] = "synced";
  return true;
}

bool SCCRunRecord::awaitsRefund() const { return fields_.contains(kRefund); }
void SCCRunRecord::takeRefund() { fields_.erase(kRefund); }
bool SCCRunRecord::owesService() const {
  return fields_.contains(kReport) || fields_.contains(kRefund) || fields_.contains(kControl);
}

}  // namespace velmor
