#pragma once

#include <string>
#include <vector>

#include "core/url.h"

namespace velmor {

/// The segments of a path of the service, without escapes and in lower case; empty ones are left out.
std::vector<std::string> pathSegments(const Url& url);

}  // namespace velmor
