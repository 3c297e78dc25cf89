#include "runs/computer_use_api.h"

#include <chrono>
#include <utility>

#include "core/bytes.h"
#include "platform/content_configuration.h"
#include "vault/while_current.h"

namespace velmor {
namespace {

constexpr auto kTimeLimit = std::chrono::seconds(25);
constexpr std::uint64_t kLargestReply = 1 << 20;

Json objectIn(const HttpResponse& response) {
  if (response.mimeType() != "application/json") return nullptr;
  try {
    Json object = parseJson(textOf(response.body));
    return object.is_object() ? object : nullptr;
  } catch (const Json::exception&) {
    return nullptr;
  }
}

}  // namespace

Task<ComputerUseAPI::Reply> ComputerUseAPI::request(Request request, OfflineAccount account) {
  co_return co_await whileCurrent(with_.accounts, account, send(std::move(request), account));
}

Task<ComputerUseAPI::Reply> ComputerUseAPI::send(Request request, OfflineAccount account) {
  if (!with_.network.connected()) throw HttpFailure(HttpFailure::Kind::offline);
  const auto token = co_await with_.idToken();
  co_await stopIfCancelled();
  with_.accounts.ensureCurrent(account);
  HttpRequest sent{
      .method = request.method,
      .url = ContentHTTPConfiguration::load().apiAddress("/knowledge-bases/" + request.path),
      .headers = {{"Authorization", "Bearer " + token}, {"Content-Type", "application/json"}},
      .timeLimit = kTimeLimit,
  };
  if (!request.body.is_null()) sent.body = bytesOf(request.body.dump());
  const auto response = co_await with_.http.send(std::move(sent), kLargestReply);
  co_return Reply{response.status, objectIn(response)};
}

}  // namespace velmor
