#include "desktop/desktop_preferences.h"

#include <adwaita.h>

#include <algorithm>

#include "core/notifications.h"

namespace velmor {
namespace {

constexpr auto kKey = "desktop.appearance";

}  // namespace

std::optional<DesktopAppearance> DesktopAppearance::fromRawValue(std::string_view text) {
  const auto found = std::ranges::find(kAppearances, text, &DesktopAppearance::rawValue);
  return found == kAppearances.end() ? std::nullopt : std::optional(*found);
}

DesktopPreferences::DesktopPreferences(Preferences& preferences) : preferences_(preferences) {}

std::optional<DesktopAppearance> DesktopPreferences::storedAppearance() const {
  return DesktopAppearance::fromRawValue(preferences_.text(kKey).value_or(""));
}

void DesktopPreferences::setAppearance(DesktopAppearance appearance) {
  if (storedAppearance() == appearance) return;
  preferences_.set(kKey, appearance.rawValue);
  applyToApplication();
  notify(AppearanceChanged{});
}

void DesktopPreferences::applyToApplication() const {
  const auto chosen = appearance();
  adw_style_manager_set_color_scheme(adw_style_manager_get_default(),
                                     chosen == kLight  ? ADW_COLOR_SCHEME_FORCE_LIGHT
                                     : chosen == kDark ? ADW_COLOR_SCHEME_FORCE_DARK
                                                       : ADW_COLOR_SCHEME_DEFAULT);
}

std::string DesktopPreferences::initialAppearanceScript() const {
  const auto stored = storedAppearance();
  const std::string value = stored ? "'" + std::string(stored->rawValue) + "'" : "null";
  return "window.__velmorInitialAppearance = " + value + ";";
}

}  // namespace velmor
