#include "runs/scc_run_messages.h"

#include <utility>

#include "core/desktop_failure.h"
#include "core/identifiers.h"
#include "core/outcome.h"
#include "research/query_plan.h"
#include "research/record_fields.h"

namespace velmor {
namespace {

constexpr auto kReport = "outbox";
constexpr auto kControl = "controlOutbox";

std::optional<std::string> serverRunID(const SCCRunRecord* record) {
  return record == nullptr ? std::nullopt : optionalText(record->run(), "serverRunId");
}

Json owed(const SCCRunRecord* record, const char* message) {
  return record == nullptr ? Json() : objectAt(record->fields, message);
}

bool isRefunded(const Json& reply) { return optionalFlag(objectAt(reply, "billing"), "refunded") == true; }

}  // namespace

Task<> SCCRunMessages::sendOutbox(std::string id, OfflineAccount account) {
  const SCCRunRecord* record = store_.find(id);
  const auto serverID = serverRunID(record);
  const Json report = owed(record, kReport);
  if (!serverID || report.is_null()) co_return;
  co_await client_.controlRequest("POST", "runs/" + *serverID + "/complete", report, account);
  co_await settle(id, kReport, report, account);
}

Task<> SCCRunMessages::sendControl(std::string id, OfflineAccount account) {
  const Json message = owed(store_.find(id), kControl);
  const Json body = objectAt(message, "body");
  const auto action = optionalText(message, "action");
  if (body.is_null() || !action) co_return;
  if (!serverRunID(store_.find(id)) && !co_await findServerRun(id, message, account)) co_return;
  const auto serverID = serverRunID(store_.find(id));
  if (!serverID) co_return;
  co_await client_.controlRequest(*action == "progress" ? "PATCH" : "POST",
                                  "runs/" + *serverID + "/" + *action, body, account);
  co_await settle(id, kControl, message, account);
}

Task<> SCCRunMessages::settle(std::string id, const char* message, Json sent, OfflineAccount account) {
  SCCRunRecord* record = store_.find(id);
  if (record == nullptr || owed(record, message) != sent) co_return;
  record->fields.erase(message);
  record->run()["syncStatus"] = "synced";
  co_await store_.persist(id, account);
}

Task<bool> SCCRunMessages::findServerRun(std::string id, Json message, OfflineAccount account) {
  Json reply;
  bool isUnknown = false;
  try {
    reply = co_await client_.controlRequest("GET", "runs/by-key/" + id, nullptr, account);
  } catch (const SCCControlFailure& failure) {
    if (failure.code() != "not_found") throw;
    isUnknown = true;
  }
  if (isUnknown) {
    // The question never reached the service.
    co_await settle(id, kControl, std::move(message), account);
    co_return false;
  }
  const auto serverID = optionalText(reply, "run_id");
  // It becomes part of addresses.
  if (!serverID || !isUuid(*serverID)) throw DesktopFailure::invalidInput();
  SCCRunRecord& record = store_.require(id);
  record.run()["serverRunId"] = *serverID;
  const Json& plan = objectAt(reply, "plan");
  if (!plan.is_null()) record.fields["plan"] = SCCRunPolicy::validatedPlan(plan);
  if (optionalText(reply, "status") != "planning") co_return true;
  co_await store_.persist(id, account);
  co_return false;
}

Task<> SCCRunMessages::sendSettlement(std::string id, OfflineAccount account) {
  const SCCRunRecord* record = store_.find(id);
  if (record == nullptr || !record->fields.contains("settlement")) co_return;
  const Json& input = objectAt(record->fields, "input");
  if (input.is_null()) co_return;
  const auto reply =
      co_await outcome(client_.controlRequest("POST", "runs", planningBody(input, id), account));
  try {
    if (!isRefunded(reply.value())) throw SCCControlFailure("refund_pending", reply.value());
  } catch (const SCCControlFailure& failure) {
    if (!isRefunded(failure.response())) throw;
  }
  SCCRunRecord* settled = store_.find(id);
  if (settled == nullptr) co_return;
  settled->fields.erase("settlement");
  co_await store_.persist(id, account);
}

Task<> SCCRunMessages::reportProgress(std::string id, std::string stage, std::size_t completedQueries,
                                      std::size_t totalQueries, OfflineAccount account) {
  const auto serverID = serverRunID(store_.find(id));
  if (!serverID) co_return;
  Json body = {{"contract_version", 2},
               {"stage", std::move(stage)},
               {"completed_queries", completedQueries},
               {"total_queries", totalQueries}};
  co_await client_.controlRequest("PATCH", "runs/" + *serverID + "/progress", std::move(body), account);
}

}  // namespace velmor
