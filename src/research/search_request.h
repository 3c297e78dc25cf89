#pragma once

#include <cstdint>

#include "core/json.h"

namespace velmor::SCCRequest {

/// Whether a search may begin or end with it.
constexpr bool isYear(std::int64_t number) { return number >= 1700 && number <= 2100; }

/// A keyword search as the page script of the research site takes it: the options with every gap filled and
/// every number within bounds. Throws `DesktopFailure::invalidInput` when there is nothing to search for.
Json searchPayload(const Json& options);

}  // namespace velmor::SCCRequest
