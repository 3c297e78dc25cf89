/*
 * Sends requests to the account API on behalf of one session and turns refusals into
 * `NativeBillingFailure`. The calls named after HTTP methods go through `send`, which checks the
 * path, gets a token from `tokenOf`, and reads the answer for news of a deleted account before
 * anything else. The session can change at each `co_await`, so the authorization is checked again
 * after the waits, and an answer for a session that is over is dropped. `erasureStatus` stands
 * apart: it uses neither token nor session.
 */
#include "auth/billing_http.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <utility>

#include "auth/billing_failure.h"
#include "core/identifiers.h"
#include "core/text.h"
#include "core/url.h"
#include "platform/answer_origin.h"
#include "platform/content_configuration.h"
#include "platform/request_with_token.h"

using namespace std::chrono_literals;

namespace velmor {
namespace {

using Kind = NativeBillingFailure::Kind;

constexpr std::uint64_t kLargestAnswer = 1'048'576;
constexpr std::uint64_t kLargestStatus = 1024;
// These are compared with the whole call as `send` puts it together, method, blank, path and
// query. A caller that adds a parameter or changes their order no longer matches.
constexpr auto kRequestDeletion = "POST /profile?action=request-account-deletion";
constexpr auto kConfirmDeletion = "POST /profile?action=confirm-account-deletion";

/// The path's address, which no trick in the path can lead away from the API.
std::string addressOf(const std::string& path) {
  const auto url = Url::parse(ContentHTTPConfiguration::load().apiAddress(path));
  const bool isPath =
      path.starts_with('/') && !path.starts_with("//") && path.find('\\') == std::string::npos;
  const auto plain = url && !url->fragment() ? url->path() : std::nullopt;
  // Refuses, before anything is sent, a path that doesn't start with exactly one slash, has a
  // backslash or a fragment, or has ".." as a whole segment. So "/profile?action=x" passes, while
  // "//profile" and "/a/../b" throw.
  if (!isPath || !plain || std::ranges::count(split(*plain, '/'), "..") > 0) {
    throw NativeBillingFailure(Kind::invalidRequest);
  }
  return url->text();
}

/// What a refusal says, as far as it is JSON.
Json explanationOf(const HttpResponse& response) {
  try {
    return parseJson(textOf(response.body));
  } catch (const Json::exception&) {
    // A null value instead of the exception, so that a refusal with a body that isn't JSON is
    // still judged by its status.
    return {};
  }
}

bool tellsOfDeletion(const std::string& call, const HttpResponse& response) {
  // A 403 with this code counts for any call. A 202 counts only as the answer to the confirmation,
  // and only with the status "accepted" and a UUID as the request's id.
  if (response.status == 403) return optionalText(explanationOf(response), "code") == "account_deleted";
  if (response.status != 202 || call != kConfirmDeletion) return false;
  const auto reply = explanationOf(response);
  return optionalText(reply, "status") == "accepted" && isUuid(optionalText(reply, "requestId").value_or(""));
}

NativeBillingFailure refusal(const std::string& call, const HttpResponse& response) {
  const auto explanation = explanationOf(response);
  const auto code = optionalText(explanation, "code").value_or("");
  if (response.status == 409) {
    constexpr std::array kTransfer = {"transfer_required", "transfer_invalid", "transfer_unavailable"};
    if (code == "account_binding_conflict") return NativeBillingFailure(Kind::accountBindingConflict);
    // The transfer codes mean something only for the two deletion calls. On another call the same
    // 409 falls through to the general refusal with its status.
    if ((call == kRequestDeletion || call == kConfirmDeletion) && std::ranges::count(kTransfer, code) > 0) {
      return NativeBillingFailure(Kind::deletionTransferChanged);
    }
  }
  const bool mayRetry = optionalFlag(explanation, "retryable").value_or(false);
  // All four conditions have to hold, as the text for this kind invites the person to use the same
  // code again. A 503 without the "retryable" flag becomes a plain `http` failure.
  if (response.status == 503 && call == kConfirmDeletion && code == "account_disable_failed" && mayRetry) {
    return NativeBillingFailure(Kind::accountDisableFailed);
  }
  // Whoever stands between doesn't know what the account may do.
  if (response.status == 403 && isFromSomebodyElse(response)) {
    return NativeBillingFailure(Kind::invalidResponse);
  }
  return NativeBillingFailure::http(response.status);
}

Json objectIn(const Bytes& body) {
  // An answer without a body, such as a 204, counts as an empty object. JSON of another type, such
  // as a list, is refused.
  if (body.empty()) return Json::object();
  auto json = parseJson(textOf(body));
  if (!json.is_object()) throw NativeBillingFailure(Kind::invalidResponse);
  return json;
}

}  // namespace

Task<Bytes> NativeBillingHTTP::send(std::string method, std::string path, std::optional<Fields> body,
                                    Authorization authorization) {
  HttpRequest request{.method = method,
                      .url = addressOf(path),
                      .headers = {{"Accept", "application/json"}, {"Cache-Control", "no-store"}},
                      .timeLimit = 25s};
  if (body) {
    request.headers.emplace_back("Content-Type", "application/json");
    request.body = bytesOf(Json(*body).dump());
  }
  // The token is fetched through a callback, so each time one is asked for, `tokenOf` checks the
  // session anew. The callbacks refer to locals of this coroutine, which stay alive while it waits
  // here.
  auto response = co_await sendWithToken<HttpResponse>(
      std::move(request),
      [&](bool renew) -> Task<std::string> { co_return co_await tokenOf(authorization, renew); },
      [&](HttpRequest signedIn) -> Task<HttpResponse> {
        co_return co_await http_.send(std::move(signedIn), kLargestAnswer);
      });

  const auto call = method + " " + path;
  // This comes before the check of the session, which could throw and leave the data of a deleted
  // account on the device. After a 202 that check is left out, and the body goes to the caller
  // even if the session has ended.
  if (tellsOfDeletion(call, response)) {
    // Whatever became of the session meanwhile, its account is gone.
    co_await session_.eraseAccount(authorization.ownerId);
    if (response.status == 403) throw NativeBillingFailure(Kind::accountChanged);
  } else {
    requireCurrent(authorization);
  }
  // Integer division, so 200 to 299 pass, and a redirect such as 302 is a refusal like any other.
  if (response.status / 100 != 2) throw refusal(call, response);
  co_return std::move(response.body);
}

Task<> NativeBillingHTTP::renewTokens(Authorization authorization) {
  // Only the forced refresh is wanted here; the token itself is dropped.
  co_await tokenOf(std::move(authorization), true);
}

Task<std::string> NativeBillingHTTP::tokenOf(Authorization authorization, bool forceRefresh) {
  requireCurrent(authorization);
  const auto session = co_await session_.read(forceRefresh);
  // Checked before the read, so that nothing is read for a session that is over, and again after
  // it, as the session may have ended during the wait.
  requireCurrent(authorization);
  // The snapshot itself must also belong to the authorization: signed in, of the same generation
  // and with the same user. Otherwise the token of one person could go out with the request of
  // another.
  const bool isExpected = session.state == "signedIn" && session.generation == authorization.generation &&
                          session.principal && session.principal->userId == authorization.ownerId;
  const auto token = session.idToken.value_or("");
  if (!isExpected || token.empty()) throw NativeBillingFailure(Kind::accountChanged);
  co_return token;
}

void NativeBillingHTTP::requireCurrent(const Authorization& authorization) const {
  if (!session_.fence.isCurrent(authorization)) throw NativeBillingFailure(Kind::accountChanged);
}

Task<Json> NativeBillingHTTP::get(std::string path, Authorization authorization) {
  co_return objectIn(co_await send("GET", path, std::nullopt, authorization));
}
Task<Json> NativeBillingHTTP::post(std::string path, Fields body, Authorization authorization) {
  co_return objectIn(co_await send("POST", path, body, authorization));
}
Task<Json> NativeBillingHTTP::put(std::string path, Fields body, Authorization authorization) {
  co_return objectIn(co_await send("PUT", path, body, authorization));
}
Task<Json> NativeBillingHTTP::patch(std::string path, Fields body, Authorization authorization) {
  co_return objectIn(co_await send("PATCH", path, body, authorization));
}
Task<Json> NativeBillingHTTP::remove(std::string path, Fields body, Authorization authorization) {
  // Without fields the request has no body and no content type at all. The other calls would send
  // "{}" for the same empty fields.
  const auto sent = body.empty() ? std::nullopt : std::optional(body);
  co_return objectIn(co_await send("DELETE", path, sent, authorization));
}

Task<bool> NativeBillingHTTP::erasureStatus(std::string proof) {
  // Checked first, so a malformed proof never leaves the device.
  if (!isSha256Hex(proof)) throw NativeBillingFailure(Kind::invalidRequest);
  const auto response =
      co_await http_.send({.method = "POST",
                           .url = addressOf("/profile/erasure-status"),
                           .headers = {{"Content-Type", "application/json"}, {"Cache-Control", "no-store"}},
                           .body = bytesOf(Json(Fields{{"proof", proof}}).dump()),
                           .timeLimit = 10s},
                          kLargestStatus);
  // Stricter than `send`: another 2xx status is a failure here too, so the caller gets an answer
  // only from a plain 200.
  if (response.status != 200) throw NativeBillingFailure(Kind::invalidResponse);
  co_return parseJson(textOf(response.body)).at("erased").get<bool>();
}

}  // namespace velmor
