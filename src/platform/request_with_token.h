#pragma once

#include <string>

#include "core/task.h"
#include "platform/bounded_download.h"
#include "platform/http.h"

namespace velmor {

/// Gives the token of whoever is signed in, on request a new one.
using TokenSource = AsyncFunction<std::string(bool renew)>;

inline int statusOf(const HttpResponse& response) { return response.status; }
inline int statusOf(const Download& download) { return download.response.status; }

/// Sends the request with the person's token, and once more with another if the service refuses that one. An
/// expired token can look valid: the clock of a virtual machine stands still while its host sleeps.
template <class Answer>
Task<Answer> sendWithToken(HttpRequest request, TokenSource tokens, AsyncFunction<Answer(HttpRequest)> send) {
  constexpr int kRefused = 401;
  const auto with = [&request](const std::string& token) {
    auto sent = request;
    sent.headers.emplace(sent.headers.begin(), "Authorization", "Bearer " + token);
    return sent;
  };
  const auto token = co_await tokens(false);
  co_await stopIfCancelled();
  auto answer = co_await send(with(token));
  if (statusOf(answer) != kRefused) co_return answer;
  auto fresh = co_await tokens(true);
  // The read may have joined one that was content with the token in hand.
  if (fresh == token) fresh = co_await tokens(true);
  co_await stopIfCancelled();
  co_return co_await send(with(fresh));
}

}  // namespace velmor
