#pragma once

#include "platform/http_stream.h"

namespace velmor {

/// An office's network may answer in the place of a service, as with a page to sign in. For services that
/// give no web pages themselves and lead nowhere else.
inline bool isFromSomebodyElse(const HttpResponse& response) {
  return response.mimeType() == "text/html" || response.status / 100 == 3;
}

}  // namespace velmor
