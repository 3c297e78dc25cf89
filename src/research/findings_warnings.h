#pragma once

#include <cstddef>

#include "core/json.h"

namespace velmor::SCCRunPolicy {

/// What a person must know before reading the findings of a run: how many of the planned searches were
/// carried out, unless all were, and then what `results` leave out, each text once. Findings keep it as their
/// `warnings`, to be shown above the judgements as they stand.
Json warningsOn(const Json& results, std::size_t carriedOut, std::size_t planned);

}  // namespace velmor::SCCRunPolicy
