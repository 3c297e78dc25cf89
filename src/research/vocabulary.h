#pragma once

#include <array>
#include <chrono>
#include <optional>
#include <string_view>

#include "core/clock.h"
#include "core/json.h"

namespace velmor {

/// Something that this program can do for the page on an outside site.
struct ComputerUseAction {
  std::string_view id, provider, displayName;
  /// For each search.
  Clock::Duration timeout;

  /// None for a text that is not exactly the id of an action.
  static std::optional<ComputerUseAction> named(std::string_view id);
};

inline constexpr ComputerUseAction kSccSearch = {
    .id = "scc.search",
    .provider = "scc",
    .displayName = "Search SCC Online",
    .timeout = std::chrono::seconds(120),
};
inline constexpr auto kComputerUseActions = std::to_array({kSccSearch});

/// The rules of research on the outside legal site. No state; any thread. Every text of the lists crosses to
/// the page, the service or the site as it stands.
namespace SCCRunPolicy {

inline constexpr auto kModes =
    std::to_array<std::string_view>({"search", "find", "research", "deep_research"});
inline constexpr auto kTerminalStatuses =
    std::to_array<std::string_view>({"completed", "partial", "cancelled", "failed"});
inline constexpr auto kSortOrders = std::to_array<std::string_view>(
    {"relevance", "headingAsc", "headingDesc", "partyNameAsc", "partyNameDesc", "courtNameAsc",
     "courtNameDesc", "chronologicalOldest", "chronologicalLatest", "coramSmallest", "coramLargest"});
inline constexpr auto kSearchModes =
    std::to_array<std::string_view>({"allWords", "phrase", "anyWords", "boolean"});

}  // namespace SCCRunPolicy

/// How far the research site's own sign-in has come.
enum class SCCSessionState {
  authenticated,
  anonymous,
  loginRequired,
  needsOTP,
  needsTwoFactor,
  sessionConflict,
  invalidLogin,
  unknown,
};
constexpr auto namesOf(SCCSessionState) {
  return std::to_array<std::string_view>({"authenticated", "anonymous", "login_required", "needs_otp",
                                          "needs_2fa", "session_conflict", "invalid_login", "unknown"});
}
/// What the page script replied; `unknown` for anything else than a state of the list.
SCCSessionState sessionState(const Json& reply);

}  // namespace velmor
