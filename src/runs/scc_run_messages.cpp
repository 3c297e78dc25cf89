#include "runs/scc_run_messages.h"

#include <utility>

#include "core/desktop_failure.h"
#include "core/identifiers.h"
#include "core/outcome.h"
#include "research/record_fields.h"

namespace velmor {
namespace {

using Message = SCCRunRecord::Message;

std::optional<std::string> serverRunID(const SCCRunRecord* record) {
  return record == nullptr ? std::nullopt : record->serverID();
}

Json owed(const SCCRunRecord* record, Message message) {
  return record == nullptr ? Json() : record->owed(message);
}

bool isRefunded(const Json& reply) { return optionalFlag(objectAt(reply, "billing"), "refunded") == true; }

}  // namespace

Task<> SCCRunMessages::sendOutbox(std::string id, OfflineAccount account) {
  const SCCRunRecord* record = store_.find(id);
  const auto serverID = serverRunID(record);
  const Json report = owed(record, Message::report);
  if (!serverID || report.is_null()) co_return;
  co_await client_.controlRequest("POST", "runs/" + *serverID + "/complete", report, account);
  co_await settle(id, Message::report, report, account);
}

Task<> SCCRunMessages::sendControl(std::string id, OfflineAccount account) {
  const Json message = owed(store_.find(id), Message::control);
  const Json body = objectAt(message, "body");
  const auto action = optionalText(message, "action");
  if (body.is_null() || !action) co_return;
  if (!serverRunID(store_.find(id)) && !co_await findServerRun(id, message, account)) co_return;
  const auto serverID = serverRunID(store_.find(id));
  if (!serverID) co_return;
  co_await client_.controlRequest(*action == "progress" ? "PATCH" : "POST",
                                  "runs/" + *serverID + "/" + *action, body, account);
  co_await settle(id, Message::control, message, account);
}

Task<> SCCRunMessages::settle(std::string id, Message message, Json sent, OfflineAccount account) {
  SCCRunRecord* record = store_.find(id);
  if (record != nullptr && record->settle(message, sent)) co_await store_.persist(id, account);
}

Task<Json> SCCRunMessages::lookUp(std::string id, OfflineAccount account) {
  try {
    co_return co_await client_.controlRequest("GET", "runs/by-key/" + id, nullptr, account);
  } catch (const SCCControlFailure& failure) {
    if (failure.code() != "not_found") throw;
  }
  co_return nullptr;
}

Task<bool> SCCRunMessages::findServerRun(std::string id, Json message, OfflineAccount account) {
  const Json reply = co_await lookUp(id, account);
  if (reply.is_null()) {
    // The question never reached the service.
    co_await settle(id, Message::control, std::move(message), account);
    co_return false;
  }
  const auto serverID = optionalText(reply, "run_id");
  // It becomes part of addresses.
  if (!serverID || !isUuid(*serverID)) throw DesktopFailure::invalidInput();
  store_.require(id).takePlan(*serverID, objectAt(reply, "plan"));
  if (optionalText(reply, "status") != "planning") co_return true;
  co_await store_.persist(id, account);
  co_return false;
}

Task<> SCCRunMessages::sendSettlement(std::string id, OfflineAccount account) {
  const SCCRunRecord* record = store_.find(id);
  if (record == nullptr || !record->awaitsRefund()) co_return;
  const auto reply =
      co_await outcome(client_.controlRequest("POST", "runs", record->planningBody(), account));
  try {
    if (!isRefunded(reply.value())) throw SCCControlFailure("refund_pending", reply.value());
  } catch (const SCCControlFailure& failure) {
    if (!isRefunded(failure.response())) throw;
  }
  SCCRunRecord* settled = store_.find(id);
  if (settled == nullptr) co_return;
  settled->takeRefund();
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
