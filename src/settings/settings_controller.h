#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "account/account_presenter.h"
#include "auth/authentication_presenter.h"
#include "content/desktop_files.h"
#include "core/spawn.h"
#include "desktop/question.h"
#include "research/scc_credential_sheet.h"
#include "settings/settings_pages.h"
#include "settings/settings_window.h"

namespace velmor {

/// Opens the Settings window and does what it offers for the signed-in account. Whatever it has opened for an
/// account closes with that account. Main loop only.
class DesktopSettingsController {
 public:
  /// What the window asks of the main one.
  struct MainWindow {
    std::function<void()> show;
    std::function<void()> openSavedOffline;
    std::function<void()> signOut;
  };
  struct Collaborators {
    std::shared_ptr<DesktopSettingsModel> model;
    DesktopPreferences& appearance;
    NativeAuthenticationPresenter& signInSheet;
    NativeAccountPresenter& accountWindow;
    SCCCredentialSheet& loginSheet;
    DesktopFiles& files;
    MainWindow mainWindow;
  };
  explicit DesktopSettingsController(Collaborators with);

  /// At the section, or where the person was last.
  void show(const std::optional<DesktopSettingsSection>& section = {});
  /// Shows what it comes to.
  void checkForUpdates();
  void close();

 private:
  Row sections();
  Row page();
  void choose(const DesktopSettingsSection& section);

  void openAccount(const std::string& section);
  void changePassword();
  void connectSCC();
  /// Does it once the person agrees, unless the account has changed meanwhile.
  void askBefore(Question question, std::function<void()> step);
  void exportEnrollment();
  Task<> saveEnrollment(OfflineAccount account);
  void dismissSensitive();

  const Collaborators with_;
  DesktopSettingsPages pages_;
  DesktopSettingsSection section_ = settings_sections::kAccount;
  std::unique_ptr<DesktopSettingsWindow> window_;
  Held<> password_, question_, export_;
};

}  // namespace velmor
