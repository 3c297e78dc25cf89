/*
 * Builds the long-lived objects of the program as members of one struct and wires them together by
 * reference. C++ constructs members in the order they are declared and destroys them in reverse,
 * so a service placed below the ones it uses can rely on them in its constructor and destructor.
 * `followers` and `researchLifecycle` also point to members further down. Moving a member
 * therefore changes what exists while its neighbours start and stop.
 */
#pragma once

#include <memory>

#include "account/account_services.h"
#include "app/research_lifecycle.h"
#include "app/session_followers.h"
#include "app/surroundings.h"
#include "auth/auth_service.h"
#include "auth/authentication_presenter.h"
#include "auth/billing_http.h"
#include "auth/native_sign_in_services.h"
#include "bridge/page_host.h"
#include "bridge/plugins.h"
#include "browser/scc_browser.h"
#include "content/content_services.h"
#include "core/native_runtime.h"
#include "desktop/browser_sign_in.h"
#include "desktop/desktop_preferences.h"
#include "desktop/web_sign_in_window.h"
#include "desktop/website_data.h"
#include "identity/cognito_auth_client.h"
#include "identity/cognito_client.h"
#include "offline/cached_replies.h"
#include "offline/offline_runtime.h"
#include "platform/keyring.h"
#include "platform/preferences.h"
#include "platform/sleep.h"
#include "research/research_services.h"
#include "runs/computer_use_api.h"
#include "settings/settings_services.h"
#include "speech/speech.h"
#include "updates/update_services.h"
#include "vault/offline_vault.h"

namespace velmor {

/// Everything that lives as long as the program. Needs the display, and the data folder for itself alone.
struct Services {
  Services(const Surroundings& surroundings, Preferences stored, PageHost& host,
           DesktopSettingsController::MainWindow window);
  // Members hold references to their siblings and `serveContent` captures `this`, so a copy would
  // still work on the original. Declaring this also keeps the compiler from generating a move.
  Services(const Services&) = delete;

  Clock& clock = Clock::system();
  NativeRuntime runtime{clock};

  std::filesystem::path transitFolder;
  Preferences preferences;
  std::unique_ptr<NetworkState> network;
  SleepWatch sleep{clock};
  HttpClient http;
  OfflineKeychain offlineKeys;
  OfflineKeychain principalKeys;

  MobileAccountCoordinator accounts;
  Isolated<OfflineVault> vault;

  DesktopPreferences appearance{preferences};
  WebsiteData websiteData;
  WebsiteData researchSiteData;
  WebSignInWindow signInWindow;
  BrowserSignIn signInBrowser;
  /// Where Google asks people to sign in.
  WebSignIn& googleSignIn;

  UpdateServices webBuilds;
  NativeUpdates& updates = webBuilds.updates;
  // `offline`, `research` and `browser` are declared further down and do not exist yet. Binding
  // references to them is allowed because SessionFollowers just stores them; no session event may
  // arrive before the constructor of Services has finished.
  SessionFollowers followers{{.updates = updates,
                              .vault = vault,
                              .accounts = accounts,
                              .websiteData = websiteData,
                              .signInKeys = principalKeys,
                              .offline = offline,
                              .research = research,
                              .browser = browser}};

  CognitoClient identityProvider;
  NativeCognitoAuthClient identity{identityProvider};
  NativeAuthSessionFence fence;
  NativeAuthService auth;
  NativeSignInServices signIn;
  NativeAuthenticationPresenter signInSheet;
  NativeBillingHTTP accountApi;

  // Both arguments are constructed later, so they may be bound here but not used yet.
  ResearchLifecycle researchLifecycle{runs, browser};
  ContentServices content;
  std::function<void(const SchemeRequest&)> serveContent = [this](const auto& request) {
    content.serve(request);
  };
  OfflineRuntime offline;
  CachedReplies replies;
  AccountServices account;
  ResearchServices research;
  ComputerUseAPI researchApi;
  RunServices runs;
  SCCBrowser browser;
  Speech speech;
  SettingsServices settings;

  Plugins plugins;
};

}  // namespace velmor
