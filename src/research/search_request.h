#pragma once

#include "core/json.h"

namespace velmor::SCCRequest {

/// A keyword search as the page script of the research site takes it: the options with every gap filled and
/// every number within bounds. Throws `DesktopFailure::invalidInput` when there is nothing to search for.
Json searchPayload(const Json& options);

}  // namespace velmor::SCCRequest
