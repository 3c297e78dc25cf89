#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <string>
#include <string_view>

namespace velmor {

struct NativeAuthGatePolicy {
  /// Whether a session in this state may see the account's content.
  static bool allowsContent(std::string_view state, bool enabled) {
    return enabled && (state == "signedIn" || state == "offline");
  }

  /// The step at which the sign-in screens start; none for a text that names no such step.
  static std::optional<std::string> presentationMode(const std::optional<std::string>& mode) {
    static constexpr std::array<std::string_view, 4> kModes = {"signIn", "signUp", "recover",
                                                               "changePassword"};
    if (!mode) return "signIn";
    return std::ranges::count(kModes, *mode) > 0 ? mode : std::nullopt;
  }
};

}  // namespace velmor
