#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "platform/preferences.h"

namespace velmor {

struct AppearanceChanged {};

/// Whether the program follows the desktop or stays light or dark.
struct DesktopAppearance {
  std::string_view rawValue;
  std::string_view title;
  bool operator==(const DesktopAppearance& other) const { return rawValue == other.rawValue; }

  static std::optional<DesktopAppearance> fromRawValue(std::string_view text);
};
inline constexpr DesktopAppearance kFollowSystem{"system", "Follow system"};
inline constexpr DesktopAppearance kLight{"light", "Light"};
inline constexpr DesktopAppearance kDark{"dark", "Dark"};
inline constexpr std::array kAppearances = {kFollowSystem, kLight, kDark};

/// The person's choice of appearance, kept between launches. Main loop only.
class DesktopPreferences {
 public:
  explicit DesktopPreferences(Preferences& preferences);

  DesktopAppearance appearance() const { return storedAppearance().value_or(kFollowSystem); }
  /// None until somebody has chosen.
  std::optional<DesktopAppearance> storedAppearance() const;
  /// Stores, applies and announces a choice; the one already stored changes nothing.
  void setAppearance(DesktopAppearance appearance);
  void applyToApplication() const;

  /// Tells a page the stored choice before its own scripts run.
  std::string initialAppearanceScript() const;

 private:
  Preferences& preferences_;
};

}  // namespace velmor
