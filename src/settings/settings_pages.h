#pragma once

#include <functional>
#include <vector>

#include "core/formats.h"
#include "desktop/desktop_preferences.h"
#include "desktop/row.h"
#include "settings/settings_model.h"
#include "settings/settings_section.h"

namespace velmor {

/// What the pages of the Settings window show, and what they can start beside the model's own changes.
struct DesktopSettingsPages {
  DesktopSettingsModel& model;
  DesktopPreferences& appearance;
  Formats formats;

  std::function<void()> showMainWindow;
  std::function<void()> openSavedOffline;
  std::function<void()> openProfile;
  std::function<void()> deleteAccount;
  std::function<void()> changePassword;
  std::function<void()> signOut;
  std::function<void()> connectSCC;
  std::function<void()> disconnectSCC;
  std::function<void()> openAdvanced;
  std::function<void()> exportEnrollment;

  /// What the section shows below its title.
  std::vector<Row> rows(const DesktopSettingsSection& section) const;

 private:
  std::vector<Row> account() const;
  std::vector<Row> theme() const;
  std::vector<Row> connections() const;
  std::vector<Row> connection() const;
  Row login() const;
  Row loginButtons() const;
  Row sessionPolicy() const;
  std::vector<Row> downloads() const;
  std::vector<Row> updates() const;
  std::vector<Row> advanced() const;
};

}  // namespace velmor
