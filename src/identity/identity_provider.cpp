/*
 * Puts one question to the identity provider over HTTP and gives back its JSON, or throws an
 * `IdentityClientError`. `call` and `submit` differ only in headers and body; both end in `send`,
 * which limits the size of the answer. A failed exchange is translated by `reasonFor`, while an
 * answer is parsed first and judged afterwards, since `refusal` needs the words in its body.
 */
#include "identity/identity_provider.h"

#include <map>
#include <string_view>
#include <utility>

#include "core/auth_failure.h"
#include "identity/identity_error.h"
#include "platform/answer_origin.h"
#include "platform/http_failure.h"

namespace velmor {
namespace {

using Kind = IdentityClientError::Kind;
using Reason = IdentityServiceReason;

constexpr std::uint64_t kLargestAnswer = 262'144;
constexpr std::chrono::seconds kTimeLimit{20};

/// Of the provider's words for why it refused, those that we know.
using Known = std::pair<const std::string_view, Reason>;

// The result is a reference into static data, so `refusal` may hold on to it. `Known` must stay
// the map's exact element type, const key included; otherwise the return would convert to a
// temporary and the reference would dangle.
const Known& known(std::string_view type) {
  static const Known kOther{"an unknown refusal", Reason::other};
  static const std::map<std::string_view, Reason> kReasons = {
      {"NotAuthorizedException", Reason::other},
      {"UserNotFoundException", Reason::userNotFound},
      {"UserNotConfirmedException", Reason::userNotConfirmed},
      {"UsernameExistsException", Reason::usernameExists},
      {"AliasExistsException", Reason::aliasExists},
      {"CodeDeliveryFailureException", Reason::codeDeliveryFailure},
      {"CodeMismatchException", Reason::codeMismatch},
      {"ExpiredCodeException", Reason::codeExpired},
      {"InvalidPasswordException", Reason::invalidPassword},
      {"PasswordHistoryPolicyViolationException", Reason::invalidPassword},
      {"InvalidParameterException", Reason::invalidParameter},
      {"LimitExceededException", Reason::limitExceeded},
      {"TooManyFailedAttemptsException", Reason::failedAttemptsLimitExceeded},
      {"TooManyRequestsException", Reason::requestLimitExceeded},
      {"ThrottlingException", Reason::requestLimitExceeded},
      {"PasswordResetRequiredException", Reason::passwordResetRequired},
      {"ResourceNotFoundException", Reason::resourceNotFound},
      {"RefreshTokenReuseException", Reason::tokenRefused},
      {"invalid_grant", Reason::tokenRefused},
  };
  const auto found = kReasons.find(type);
  return found == kReasons.end() ? kOther : *found;
}

/// What the provider writes may repeat what a person typed, so only words that we know are kept.
IdentityClientError refusal(int status, const Json& answer) {
  auto type = optionalText(answer, "__type").value_or("");
  if (const auto error = optionalText(answer, "error")) type = *error;  // The sign-in pages' word for it.
  // Without a '#', `find` gives npos, and npos + 1 wraps to 0, so nothing is erased. In
  // "ns#CodeMismatchException" it gives 2, and the first three characters go.
  type.erase(0, type.find('#') + 1);  // Some operations put a name space before it.
  // After some wrong passwords the right one is refused for a while too, and nothing else tells.
  const bool isLockedOut = optionalText(answer, "message") == "Password attempts exceeded";
  // Replacing the type also changes the kind: a lockout becomes `Kind::service` and not
  // `Kind::notAuthorized`, which would read as one more wrong password.
  if (isLockedOut) type = "TooManyFailedAttemptsException";
  const auto& [name, usual] = known(type);
  const auto description = std::string(name) + ", status " + std::to_string(status);
  // Status 429 wins over whatever the body says, even a type that is not in the table.
  const auto reason = status == 429 ? Reason::requestLimitExceeded : usual;
  // A failure on the provider's side says nothing about the request, so it is `Kind::unknown`
  // whatever the type; the reason is kept.
  if (status >= 500) return {Kind::unknown, description, reason};
  return {type == "NotAuthorizedException" ? Kind::notAuthorized : Kind::service, description, reason};
}

// After a timeout or a broken connection the request may already have been carried out, hence
// `answerLost` and not `network`.
Reason reasonFor(HttpFailure::Kind kind) {
  switch (kind) {
    case HttpFailure::Kind::offline:
      return Reason::network;
    case HttpFailure::Kind::tls:
      return Reason::certificate;
    case HttpFailure::Kind::timedOut:
    case HttpFailure::Kind::connection:
      return Reason::answerLost;
    case HttpFailure::Kind::tooLarge:
      return Reason::other;
  }
  // Getting here is undefined behaviour, so a new kind of failure needs its own case above.
  __builtin_unreachable();
}

// An empty body counts as an empty object, so a 200 without content is a success. A body that is
// not JSON becomes null, which `send` refuses when the status is 200.
Json readAnswer(const HttpResponse& response) {
  if (response.body.empty()) return Json::object();
  try {
    return parseJson(textOf(response.body));
  } catch (const Json::exception&) {
    return Json();
  }
}

}  // namespace

std::string requiredText(const Json& answer, const char* name) {
  auto text = optionalText(answer, name);
  if (!text) throw NativeAuthFailure::configurationMissing();
  return *std::move(text);
}

Json part(const Json& answer, const char* name) {
  // In a value that is not an object `find` gives `end()` too, so that also yields an empty
  // object.
  const auto found = answer.find(name);
  return found == answer.end() ? Json::object() : *found;
}

// The arguments are taken by value because a coroutine may outlive its caller's temporaries while
// it waits.
Task<Json> IdentityProvider::call(std::string url, std::string operation, Json question) {
  co_return co_await send(
      {.method = "POST",
       .url = std::move(url),
       .headers = {{"Content-Type", "application/x-amz-json-1.1"}, {"X-Amz-Target", std::move(operation)}},
       .body = bytesOf(question.dump()),
       .timeLimit = kTimeLimit});
}

Task<Json> IdentityProvider::submit(std::string url, std::string form) {
  co_return co_await send({.method = "POST",
                           .url = std::move(url),
                           .headers = {{"Content-Type", "application/x-www-form-urlencoded"}},
                           .body = bytesOf(form),
                           .timeLimit = kTimeLimit});
}

Task<Json> IdentityProvider::send(HttpRequest request) {
  HttpResponse response;
  try {
    response = co_await http_.send(std::move(request), kLargestAnswer);
  } catch (const HttpFailure& failure) {
    throw IdentityClientError(Kind::service, failure.text(), reasonFor(failure.kind()));
  }
  auto answer = readAnswer(response);
  // The origin is asked about at any status, so that an error page from something in between is
  // not read as the provider's refusal.
  if (isFromSomebodyElse(response) || (response.status == 200 && !answer.is_object())) {
    throw IdentityClientError(Kind::unknown, "not an answer of the identity provider");
  }
  // Only 200 is a success; any other status, 204 included, is a refusal.
  if (response.status != 200) throw refusal(response.status, answer);
  co_return answer;
}

}  // namespace velmor
