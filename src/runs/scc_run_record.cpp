#include "runs/scc_run_record.h"

#include <algorithm>
#include <array>
#include <string_view>
#include <utility>

#include "core/dates.h"
#include "core/outcome.h"
#include "core/text.h"
#include "core/worker.h"
#include "research/record_fields.h"
#include "research/research_request.h"
#include "research/vocabulary.h"

namespace velmor {
namespace {

constexpr auto kGoesOn = std::to_array<std::string_view>({"queued", "planning", "running"});
constexpr auto kRefused = std::to_array<std::string_view>(
    {"insufficient_credits", "billing_unavailable", "scc_price_changed", "ask_not_eligible"});

bool isOneOf(const auto& texts, std::string_view text) {
  return std::ranges::find(texts, text) != texts.end();
}

/// What the service hears of a run that stopped.
Json controlMessage(const SCCRunRecord& record, const std::string& code) {
  const auto status = record.status();
  if (status == "paused" || status == "needs_connection") {
    return {{"action", "progress"},
            {"body",
             {{"contract_version", 2},
              {"stage", status == "paused" ? "paused" : "needs_attention"},
              {"completed_queries", record.runs.size()},
              {"total_queries", std::max<std::size_t>(record.queries().size(), 1)}}}};
  }
  const bool isKnown = code == "cancelled" || code == "storage_failed";
  return {{"action", "fail"},
          {"body", {{"contract_version", 2}, {"code", isKnown ? code : "automation_failed"}}}};
}

}  // namespace

SCCRunRecord::Query SCCRunRecord::query(Json result) {
  return {new Json(std::move(result)),
          [](const Json* released) { WorkerPool::shared().add([released] { delete released; }); }};
}

SCCRunRecord SCCRunRecord::queued(const Json& input, const std::string& ownerId, Clock::Date now) {
  const auto date = isoText(now);
  Json run = {{"contract_version", 2},
              {"findingsVersion", 1},
              {"id", input.at("submission_id")},
              {"ownerId", ownerId},
              {"query", input.at("query")},
              {"mode", input.at("mode")},
              {"status", "queued"},
              {"revision", 0},
              {"createdAt", date},
              {"updatedAt", date},
              {"progress", {{"stage", "queued"}, {"completedQueries", 0}, {"totalQueries", 0}}},
              {"syncStatus", "synced"}};
  if (input.contains("parent")) run["parent"] = input["parent"];
  return {.fields = {{"run", std::move(run)}, {"input", input}}};
}

std::optional<SCCRunRecord> SCCRunRecord::fromStored(Json stored, const std::string& ownerId) {
  SCCRunRecord record{.fields = std::move(stored)};
  const Json& run = std::as_const(record).run();
  if (!optionalText(run, "id") || optionalText(run, "ownerId") != ownerId) return std::nullopt;
  if (!attempt([&] { SCCRunPolicy::validatedRequest(record.fields.at("input")); })) return std::nullopt;

  if (objectsAt(record.fields, "runs").is_array()) {
    for (Json& result : record.fields["runs"]) record.runs.push_back(query(std::move(result)));
  }
  record.fields.erase("runs");
  if (record.goesOn()) record.run()["status"] = "queued";
  record.finalizeRejectedRun();
  return record;
}

Json SCCRunRecord::toStored() const {
  Json stored = fields;
  Json& all = stored["runs"] = Json::array();
  for (const auto& result : runs) all.push_back(*result);
  return stored;
}

const Json& SCCRunRecord::run() const { return objectAt(fields, "run"); }
Json& SCCRunRecord::run() {
  Json& run = fields["run"];
  if (!run.is_object()) run = Json::object();
  return run;
}
std::string SCCRunRecord::status() const { return optionalText(run(), "status").value_or(""); }
bool SCCRunRecord::is(const char* flag) const { return optionalFlag(fields, flag) == true; }
const Json& SCCRunRecord::queries() const { return objectsAt(objectAt(fields, "plan"), "queries"); }

std::optional<std::string> SCCRunRecord::currentQueryID() const {
  if (runs.size() >= queries().size()) return std::nullopt;
  return optionalText(queries()[runs.size()], "id");
}

bool SCCRunRecord::canSkipSearch() const {
  const auto current = currentQueryID();
  if (fields.contains("skipRequest") || is("planningTerminal") || !current) return false;
  if (status() == "running") return optionalText(fields, "executingQueryId") == current;
  if (status() != "failed" && status() != "partial") return false;
  const auto code = optionalText(objectAt(run(), "error"), "code");
  return code == "parser_changed" || code == "automation_failed";
}

bool SCCRunRecord::isAutoPaused() const { return status() == "paused" && !is("manualPause"); }
bool SCCRunRecord::goesOn() const { return isOneOf(kGoesOn, status()); }
bool SCCRunRecord::hasEnded() const { return isOneOf(SCCRunPolicy::kTerminalStatuses, status()); }
bool SCCRunRecord::owesService() const {
  return fields.contains("outbox") || fields.contains("settlement") || fields.contains("controlOutbox");
}
bool SCCRunRecord::hasLegacyIdentity() const {
  return std::ranges::any_of(
      runs, [](const Query& result) { return optionalInteger(*result, "identity_version") != 1; });
}

void SCCRunRecord::updateRun(const Update& update) {
  Json& changed = run();
  if (update.status) changed["status"] = *update.status;
  if (update.error) {
    changed["error"] = {{"code", update.error->code}, {"message", update.error->message}};
  } else {
    changed.erase("error");
  }
  if (!update.stage) return;
  Json& progress = changed["progress"];
  if (!progress.is_object()) progress = Json::object();
  progress["stage"] = *update.stage;
}

void SCCRunRecord::setProgress(const std::string& stage, std::size_t completedQueries,
                               std::size_t totalQueries) {
  run()["progress"] = {
      {"stage", stage}, {"completedQueries", completedQueries}, {"totalQueries", totalQueries}};
}

void SCCRunRecord::stop(const std::string& status, const Error& error, std::optional<std::string> stage,
                        Clock::Date now) {
  const bool hadEnded = hasEnded();
  updateRun({status, error, std::move(stage)});
  if (hasEnded()) run()["finishedAt"] = isoText(now);
  finalizeRejectedRun();
  if (hadEnded || isOneOf(kRefused, error.code)) return;

  if (!is("planningSent") && queries().empty()) {
    fields.erase("controlOutbox");
    return;
  }
  fields["controlOutbox"] = controlMessage(*this, error.code);
  run()["syncStatus"] = "pending";
}

void SCCRunRecord::finalizeRejectedRun() {
  const auto code = optionalText(objectAt(std::as_const(*this).run(), "error"), "code");
  if (!code || !isOneOf(kRefused, lowerCased(*code))) return;
  for (const auto* owed : {"planningTerminal", "settlement", "controlOutbox", "outbox"}) fields.erase(owed);
  if (status() != "cancelled") run()["status"] = "failed";
  run()["syncStatus"] = "synced";
}

}  // namespace velmor
