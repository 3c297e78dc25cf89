/*
 * Declares the settings as one unit that owns its key store, login store, model and window, and
 * borrows the rest.
 */
#pragma once

#include <functional>
#include <memory>

#include "browser/scc_browser.h"
#include "research/research_services.h"
#include "settings/settings_controller.h"
#include "updates/update_services.h"

namespace velmor {

/// What the settings room brings to the program.
struct SettingsServices {
  // The struct may go once the constructor returns, but what it refers to must stay, since
  // functions in the model use it later.
  struct Collaborators {
    NativeAuthService& auth;
    const NativeAuthSessionFence& fence;
    const MobileAccountCoordinator& accounts;
    Isolated<OfflineVault>& vault;
    const NetworkState& network;
    DesktopPreferences& appearance;
    NativeAuthenticationPresenter& signInSheet;
    NativeAccountPresenter& accountWindow;
    ResearchServices& research;
    const WebsiteData& researchSiteData;
    SCCBrowser& browser;
    DesktopFiles& files;
    UpdateServices& webBuilds;
    /// Whether people may look for newer web builds themselves.
    bool manualUpdates;
    DesktopSettingsController::MainWindow mainWindow;
    Clock& clock;
  };
  explicit SettingsServices(const Collaborators& with);

  // The order of these members is the order of construction: each is handed to a later one, so
  // they can't be swapped freely.
  OfflineKeychain quietKeys;
  SCCCredentialStore quietLogins;
  std::shared_ptr<DesktopSettingsModel> model;
  DesktopSettingsController window;
};

}  // namespace velmor
