#include "runs/computer_use_api.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <utility>

#include "core/bytes.h"
#include "core/notifications.h"
#include "core/text.h"
#include "platform/answer_origin.h"
#include "platform/content_configuration.h"
#include "research/record_fields.h"
#include "vault/while_current.h"

namespace velmor {
namespace {

constexpr auto kTimeLimit = std::chrono::seconds(25);
constexpr std::uint64_t kLargestReply = 1 << 20;
constexpr int kNoCredits = 402;

Json objectIn(const HttpResponse& response) {
  if (response.mimeType() != "application/json") return nullptr;
  try {
    Json object = parseJson(textOf(response.body));
    return object.is_object() ? object : nullptr;
  } catch (const Json::exception&) {
    return nullptr;
  }
}

/// Why the service refused. Callers know these codes, and others that the service may name.
std::string codeOf(const ComputerUseAPI::Reply& reply) {
  if (reply.status == kNoCredits) return "insufficient_credits";
  const auto named = optionalText(reply.object, "error_code");
  const auto code = named ? *named : optionalText(reply.object, "code").value_or("");
  if (!code.empty()) return lowerCased(code);
  return reply.status == 504 ? "planning_timeout" : "planning_failed";
}

/// A gateway in front of the service refuses in its own words, which give neither a reason nor a run.
bool isOfService(const ComputerUseAPI::Reply& reply) {
  constexpr std::array kItsWords = {"error_code", "code", "run_id", "billing"};
  const bool isPlain = reply.status / 100 == 2 || reply.status == kNoCredits;
  const auto says = [&](const char* key) { return reply.object.contains(key); };
  return !reply.object.is_null() && (isPlain || std::ranges::any_of(kItsWords, says));
}

}  // namespace

Task<ComputerUseAPI::Reply> ComputerUseAPI::request(Request request, OfflineAccount account) {
  co_return co_await whileCurrent(with_.accounts, account, send(std::move(request), account));
}

Task<ComputerUseAPI::Reply> ComputerUseAPI::send(Request request, OfflineAccount account) {
  if (!with_.network.connected()) throw HttpFailure(HttpFailure::Kind::offline);
  HttpRequest sent{
      .method = request.method,
      .url = ContentHTTPConfiguration::load().apiAddress("/knowledge-bases/" + request.path),
      .headers = {{"Content-Type", "application/json"}},
      .timeLimit = kTimeLimit,
  };
  if (!request.body.is_null()) sent.body = bytesOf(request.body.dump());
  const auto response = co_await sendWithToken<HttpResponse>(
      std::move(sent), with_.idToken, [&](HttpRequest signedIn) -> Task<HttpResponse> {
        with_.accounts.ensureCurrent(account);
        co_return co_await with_.http.send(std::move(signedIn), kLargestReply);
      });
  ensureFromService(response);
  co_return Reply{response.status, objectIn(response)};
}

Task<Json> ComputerUseAPI::controlRequest(std::string method, std::string path, Json body,
                                          OfflineAccount account) {
  // What the service knows of a run says nothing of what it can do for it.
  const bool isLookup = method == "GET";
  auto reply = co_await request({std::move(method), "scc/" + path, std::move(body)}, std::move(account));
  const bool isItsOwn = isOfService(reply);
  notify(SCCServiceAnswered{.hasServed = isItsOwn && !isLookup});
  // The plan may exist, and be paid for: whoever answered was not the service.
  if (path == "runs" && !isItsOwn) throw SCCControlFailure("planning_pending");
  if (reply.object.is_null()) throw SCCControlFailure("planning_failed");
  if (reply.status / 100 != 2) throw SCCControlFailure(codeOf(reply), std::move(reply.object));
  co_return std::move(reply.object);
}

}  // namespace velmor
