/*
 * Keeps an HTTP response and its body together as one answer.
 */
#pragma once

#include "updates/update_http.h"

namespace velmor {

struct UpdateHTTP::Answer {
  HttpResponse response;
  Bytes body;
};

}  // namespace velmor
