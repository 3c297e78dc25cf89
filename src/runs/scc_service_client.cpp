#include "runs/scc_service_client.h"

#include <utility>

#include "core/notifications.h"
#include "core/text.h"
#include "research/record_fields.h"

namespace velmor {
namespace {

constexpr auto kPlanning = "runs";

/// Why the service refused. Callers know these codes, and others that the service may name.
std::string codeOf(const ComputerUseAPI::Reply& reply) {
  if (reply.status == 402) return "insufficient_credits";
  const auto named = optionalText(reply.object, "error_code");
  const auto code = named ? *named : optionalText(reply.object, "code").value_or("");
  if (!code.empty()) return lowerCased(code);
  return reply.status == 504 ? "planning_timeout" : "planning_failed";
}

/// A gateway in front of the service fails in its own words, which give neither a reason nor a run.
bool isOfGateway(const ComputerUseAPI::Reply& reply) {
  constexpr int kTooManyRequests = 429;
  return (reply.status / 100 == 5 || reply.status == kTooManyRequests) &&
         !reply.object.contains("error_code") && !reply.object.contains("code") &&
         !reply.object.contains("run_id");
}

}  // namespace

Task<Json> SCCServiceClient::controlRequest(std::string method, std::string path, Json body,
                                            OfflineAccount account) {
  auto reply = co_await api_.request({std::move(method), "scc/" + path, std::move(body)}, std::move(account));
  const bool isUnreadable = reply.object.is_null();
  // The plan may exist, and be paid for: whoever answered was not the service.
  if (path == kPlanning && (isUnreadable || isOfGateway(reply))) throw SCCControlFailure("planning_pending");
  if (isUnreadable) throw SCCControlFailure("planning_failed");
  notify(SCCServiceAnswered{});
  if (reply.status / 100 != 2) throw SCCControlFailure(codeOf(reply), std::move(reply.object));
  co_return std::move(reply.object);
}

Json planningBody(const Json& input, const std::string& idempotencyKey) {
  Json body = {
      {"contract_version", 2},      {"knowledge_base", "scc"},  {"execution_client", "macos_desktop"},
      {"query", input.at("query")}, {"mode", input.at("mode")}, {"idempotency_key", idempotencyKey}};
  const auto copy = [&body](const Json& from, const char* key, const char* as) {
    if (from.contains(key)) body[as] = from[key];
  };
  copy(input, "case_id", "case_id");
  copy(input, "workspace_id", "workspace_id");
  const Json& parent = objectAt(input, "parent");
  if (optionalText(parent, "surface") == "ask_v2") {
    copy(parent, "turnId", "ask_turn_id");
    copy(input, "quoted_credits", "quoted_credits");
  }
  return body;
}

}  // namespace velmor
