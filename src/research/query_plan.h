#pragma once

#include <string>
#include <string_view>

#include "core/json.h"

namespace velmor::SCCRunPolicy {

/// The service's plan of searches, unchanged. Throws `DesktopFailure::invalidInput` for a plan that this
/// version of the program does not know how to follow.
Json validatedPlan(Json plan);

/// In lower case, with single spaces: the same for texts that differ in neither word nor sign.
std::string normalizedQuery(std::string_view text);

/// The planned searches, at most eight, with which to find a saved source again: first those that had found
/// it. `shared` holds what they have in common.
Json reopenQueries(const Json& source, const Json& queries, const Json& shared);

}  // namespace velmor::SCCRunPolicy
