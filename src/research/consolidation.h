#pragma once

#include "core/json.h"

namespace velmor::SCCRunPolicy {

/// The findings of a research run: the verified judgements among the results of its searches, in order of
/// their ids, each with those of its `paragraphs` that tell most. Their `rank` counts through all judgements.
/// The same results and plan always give the same findings; what breaks a rule is left out. Heavy: call it on
/// a worker, with records that are shared: copying a whole run can stop drawing.
Json consolidate(const Json& results, const Json& plan);

}  // namespace velmor::SCCRunPolicy
