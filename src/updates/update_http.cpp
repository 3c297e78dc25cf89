/*
 * Sends requests to the update service and gives back its JSON, holding each live call to one
 * session. `post` goes through `ask`, and `ask` through `fetch`, which bounds time and size. `ask`
 * compares the current session with the caller's before sending and again after the answer, since
 * it can change during each wait. A 401 on a live call leads to one renewal and one repetition.
 * `currentToken` also keeps the token stored for `registration_` up to date.
 */
#include "updates/update_http.h"

#include <chrono>
#include <utility>

#include "core/update_failure.h"
#include "core/worker.h"
#include "platform/answer_origin.h"
#include "platform/content_configuration.h"
#include "platform/files.h"
#include "platform/http_failure.h"
#include "updates/update_answer.h"

using namespace std::chrono_literals;

namespace velmor {
namespace {

using Kind = UpdateFailure::Kind;

// The silence limit goes with the request as its `timeLimit`; the answer limit bounds the whole
// download in `fetch`.
constexpr auto kLongestSilence = 5s;
constexpr auto kLongestAnswer = 60s;
constexpr std::size_t kLargestRefusal = 65'536;

// Tokens are left out, so a renewal during a call does not look like another session. The
// generation tells two sessions of one owner apart.
bool isSameSession(const UpdateAuthorization& one, const UpdateAuthorization& other) {
  return one.ownerId == other.ownerId && one.generation == other.generation;
}

/// The service's word for why it refused, if it gave one.
std::string refusalIn(const Bytes& body) {
  if (body.size() > kLargestRefusal) return {};
  try {
    const Json answer = parseJson(textOf(body));
    if (const auto code = optionalText(answer, "code")) return *code;
    // The code may also stand one level deeper: {"error": {"code": "X"}} gives X. A code at the
    // top wins.
    return answer.is_object() ? optionalText(answer.value("error", Json()), "code").value_or("") : "";
  } catch (const Json::exception&) {
    return {};
  }
}

Kind forbidden(const std::string& code) {
  if (code == "DESKTOP_INSTALLATION_NOT_APPROVED") return Kind::installationApprovalRequired;
  return code == "INVALID_ATTESTATION" ? Kind::invalidAttestation : Kind::unauthorized;
}

/// Throws unless the service did what it was asked.
void requireAccepted(const HttpResponse& response, const Bytes& body, bool mayCreate) {
  if (response.status == 401) throw UpdateFailure(Kind::unauthorized);
  if (response.status == 403) throw UpdateFailure(forbidden(refusalIn(body)));
  // A 404 with another code, or with none, falls through and becomes `transport`.
  if (response.status == 404 && refusalIn(body) == "INSTALLATION_NOT_FOUND") {
    throw UpdateFailure(Kind::installationUnknown);
  }
  // A 201 counts as success only for calls that may create something. A 200 that is not JSON, such
  // as an HTML page, is refused before it is parsed.
  const bool accepted = response.status == 200 || (mayCreate && response.status == 201);
  if (!accepted || response.mimeType() != "application/json") throw UpdateFailure(Kind::transport);
}

}  // namespace

Task<UpdateAuthorization> UpdateHTTP::authorization() {
  auto current = co_await with_.authorization();
  // This test comes first: without an owner nobody is signed in, while an owner without a token is
  // treated as offline and not as signed out.
  if (current.ownerId.empty()) throw UpdateFailure(Kind::unauthorized);
  // The session is only remembered until it can be renewed.
  if (current.idToken.empty()) throw HttpFailure(HttpFailure::Kind::offline);
  co_return current;
}

Task<> UpdateHTTP::requireAuthorization(UpdateAuthorization expected) {
  const auto current = co_await with_.authorization();
  if (!isSameSession(current, expected)) throw UpdateFailure(Kind::accountChanged);
  co_await stopIfCancelled();
}

/// The token of today, which the end of the registration will need too.
Task<std::string> UpdateHTTP::currentToken(UpdateAuthorization expected) {
  const auto current = co_await authorization();
  if (!isSameSession(current, expected)) throw UpdateFailure(Kind::accountChanged);
  // A registration that belongs to another session keeps its own token, because its removal has to
  // be made for that session.
  if (registration_ && isSameSession(registration_->authorization, current)) {
    registration_->authorization = current;
    with_.removalContexts.store(*registration_);
  }
  co_return current.idToken;
}

Task<Json> UpdateHTTP::post(Call call, Json body, UpdateAuthorization authorization) {
  auto answer = co_await ask(call, body, authorization);
  // A call that is not live has no other token to try, so its 401 goes straight to
  // `requireAccepted`.
  if (answer.response.status == 401 && call.live) {
    const auto fresh = co_await with_.refreshAuthorization();
    if (!isSameSession(fresh, authorization)) throw UpdateFailure(Kind::accountChanged);
    // `fresh` names the session here. For a live call `ask` does not use its token but fetches the
    // current one through `currentToken`.
    answer = co_await ask(call, body, fresh);
    // The first 401 may only mean an outdated token, so a revocation is reported only when the
    // renewed one is refused with this code. `requireAccepted` still throws `unauthorized`
    // afterwards.
    if (answer.response.status == 401 && refusalIn(answer.body) == "SESSION_REVOKED") {
      co_await with_.confirmedRevocation(authorization.generation);
    }
  }
  requireAccepted(answer.response, answer.body, call.mayCreate);
  co_return parseJson(textOf(answer.body));
}

Task<UpdateHTTP::Answer> UpdateHTTP::ask(Call call, Json body, UpdateAuthorization authorization) {
  const auto token = call.live ? co_await currentToken(authorization) : authorization.idToken;
  const auto path = std::string("/mobile/v1/updates/") + call.operation;
  auto answer = co_await fetch({.method = "POST",
                                .url = ContentHTTPConfiguration::load().apiAddress(path),
                                .headers = {{"Authorization", "Bearer " + token},
                                            {"Content-Type", "application/json"},
                                            {"Accept", "application/json"},
                                            {"Cache-Control", "no-store"}},
                                .body = bytesOf(body.dump()),
                                .timeLimit = kLongestSilence},
                               call.maximumBytes, kLongestAnswer);
  // If somebody else signed in during the request, the answer is dropped here, whatever its
  // status.
  if (call.live) co_await requireAuthorization(authorization);
  co_return answer;
}

/// `longest` is for servers that send a little now and then, and would hold up every later check.
Task<UpdateHTTP::Answer> UpdateHTTP::fetch(HttpRequest request, std::int64_t maximumBytes,
                                           Clock::Duration longest) {
  const auto most = static_cast<std::uint64_t>(maximumBytes);
  const auto download =
      co_await httpWithin(with_.clock, longest, with_.transport.download(std::move(request), most));
  // Not as for a lost network, after which the next check comes soon: somebody is there, and refuses.
  if (isFromSomebodyElse(download.response)) throw UpdateFailure(Kind::transport);
  // The file is read on a worker to keep the main loop free. The captures are copies, so the
  // reading does not refer to this frame.
  auto body = co_await onWorker([file = download.file, most] { return readFile(file.path(), most); });
  co_return Answer{.response = download.response, .body = std::move(body)};
}

}  // namespace velmor
