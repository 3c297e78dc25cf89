#pragma once

#include <cstdint>
#include <optional>

#include "core/json.h"

namespace velmor::SCCRunPolicy {

/// What the page asks of a research run. All throw `DesktopFailure::invalidInput` for anything but the keys,
/// types and bounds that are known.

/// The request as runs keep it. Throws `DesktopFailure::unsupported` for an unknown action.
Json validatedRequest(const Json& request);
/// An action that is not named passes.
void requireKnownAction(const Json& request);
/// A whole number of credits that a run may cost; none for anything else. Never throws.
std::optional<std::int64_t> creditAmount(const Json& record, const char* key);

/// A filter names a conversation without being a turn of it.
enum class ContextUse { turn, filter };
/// The place in a conversation to which research belongs, unchanged.
Json conversationContext(Json context, ContextUse use = ContextUse::turn);
/// The context that a run keeps when it is resumed from another one; `stored` is null when it had none.
Json resumedContext(const Json& stored, const Json& incoming);

}  // namespace velmor::SCCRunPolicy
