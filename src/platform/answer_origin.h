#pragma once

#include "core/bytes.h"
#include "core/json.h"
#include "platform/http_failure.h"
#include "platform/http_stream.h"

namespace velmor {

/// A firewall in front of a service has one word for everybody, as when an office has asked too much within
/// some minutes. The service itself says why it refuses an account.
inline bool isFromFirewall(const HttpResponse& response) {
  return response.status == 403 &&
         Json::parse(textOf(response.body), nullptr, false) == Json{{"message", "Forbidden"}};
}

/// An office's network may answer in the place of a service, as with a page to sign in. For services that
/// give no web pages themselves and lead nowhere else.
inline bool isFromSomebodyElse(const HttpResponse& response) {
  return response.mimeType() == "text/html" || response.status / 100 == 3 || isFromFirewall(response);
}

/// The service, or a gateway in front of it, fails or is too busy for a while. A web page may say so, too.
/// With a status 500 it may fail over this one request only, and serve all others.
inline bool saysAway(int status) {
  constexpr int kTooManyRequests = 429;
  return status / 100 == 5 || status == kTooManyRequests;
}

/// Throws `HttpFailure`, as for a lost network, for what somebody else says in the place of a service, unless
/// it is that the service is away.
inline void ensureFromService(const HttpResponse& response) {
  if (isFromSomebodyElse(response) && !saysAway(response.status)) {
    throw HttpFailure(HttpFailure::Kind::connection);
  }
}

}  // namespace velmor
