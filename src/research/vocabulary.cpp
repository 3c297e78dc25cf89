/*
 * Finds an action by its exact id and a session state by its name, with a fallback for unknown
 * texts.
 */
#include "research/vocabulary.h"

#include <algorithm>

namespace velmor {

std::optional<ComputerUseAction> ComputerUseAction::named(std::string_view id) {
  const auto* const found = std::ranges::find(kComputerUseActions, id, &ComputerUseAction::id);
  if (found == kComputerUseActions.end()) return std::nullopt;
  return *found;
}

SCCSessionState sessionState(const Json& reply) {
  static constexpr auto kNames = namesOf(SCCSessionState{});
  const auto* const found = std::ranges::find(kNames, optionalText(reply, "state").value_or(""));
  // The position is the value: "login_required" stands at 2, as does loginRequired. Names and
  // states must keep the same order.
  return found == kNames.end() ? SCCSessionState::unknown : SCCSessionState(found - kNames.begin());
}

}  // namespace velmor
