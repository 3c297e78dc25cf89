/*
 * Lists the pages of the Settings window as compile-time constants and decides which of them a
 * person gets to see. A page is told apart by its rawValue, and kAll fixes the order. visible()
 * hands out a view of the front of that array, so nothing is copied or allocated.
 */
#pragma once

#include <array>
#include <span>
#include <string_view>

namespace velmor {

/// The pages of the Settings window.
struct DesktopSettingsSection {
  /// By which its row is found.
  std::string_view rawValue;
  std::string_view title;
  std::string_view subtitle;
  std::string_view icon;
  // Two sections with the same rawValue count as equal even if their titles differ, so a new one
  // needs its own.
  bool operator==(const DesktopSettingsSection& other) const { return rawValue == other.rawValue; }
};

namespace settings_sections {

inline constexpr DesktopSettingsSection kAccount{
    "account", "Account", "Your Velmor.Law account on this computer.", "avatar-default-symbolic"};
inline constexpr DesktopSettingsSection kAppearance{
    "appearance", "Appearance", "Use the same appearance in the workspace and native windows.",
    "preferences-desktop-appearance-symbolic"};
inline constexpr DesktopSettingsSection kConnections{
    "connections", "Connections", "Manage the websites Vexi™ uses for Computer Use on this computer.",
    "network-workgroup-symbolic"};
inline constexpr DesktopSettingsSection kDownloads{
    "downloads", "Downloads", "Control what stays available on this computer.", "drive-harddisk-symbolic"};
inline constexpr DesktopSettingsSection kUpdates{
    "updates", "Updates", "Application updates on this computer.", "view-refresh-symbolic"};

inline constexpr DesktopSettingsSection kAdvanced{"advanced", "Advanced", "Device setup and support.",
                                                  "emblem-system-symbolic"};

// kAdvanced has to stay at the end, because visible() hides a page by cutting off the last
// element.
inline constexpr std::array kAll = {kAccount, kAppearance, kConnections, kDownloads, kUpdates, kAdvanced};

/// As the window lists them. The last one is for people who look for updates themselves.
constexpr std::span<const DesktopSettingsSection> visible(bool manualUpdates) {
  // Of the six sections, true gives all six and false the first five.
  return std::span(kAll).first(manualUpdates ? kAll.size() : kAll.size() - 1);
}

}  // namespace settings_sections
}  // namespace velmor
