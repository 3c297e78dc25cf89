#pragma once

#include <array>
#include <string_view>

namespace velmor {

/// The pages of the Settings window.
struct DesktopSettingsSection {
  /// By which its row is found.
  std::string_view rawValue;
  std::string_view title;
  std::string_view subtitle;
  std::string_view icon;
  bool operator==(const DesktopSettingsSection& other) const { return rawValue == other.rawValue; }
};

namespace settings_sections {

inline constexpr DesktopSettingsSection kAccount{"account", "Account", "Your Velmor.Law account on this Mac.",
                                                 "avatar-default-symbolic"};
inline constexpr DesktopSettingsSection kAppearance{
    "appearance", "Appearance", "Use the same appearance in the workspace and native windows.",
    "preferences-desktop-appearance-symbolic"};
inline constexpr DesktopSettingsSection kConnections{
    "connections", "Connections", "Manage the websites Vexi™ uses for Computer Use on this Mac.",
    "network-workgroup-symbolic"};
inline constexpr DesktopSettingsSection kDownloads{
    "downloads", "Downloads", "Control what stays available on this Mac.", "drive-harddisk-symbolic"};
inline constexpr DesktopSettingsSection kUpdates{"updates", "Updates", "Application updates on this Mac.",
                                                 "view-refresh-symbolic"};

/// As the window lists them.
inline constexpr std::array kVisible = {kAccount, kAppearance, kConnections, kDownloads, kUpdates};

}  // namespace settings_sections
}  // namespace velmor
