#include "app/services.h"

#include "bridge/computer_use.h"
#include "bridge/content_plugins.h"
#include "bridge/shell_plugins.h"
#include "desktop/bring_to_front.h"
#include "platform/files.h"
#include "platform/resources.h"

namespace velmor {
namespace {

constexpr auto kLongestScript = 1 << 18;

/// It comes with the web build that runs, because it follows changes of the site. It is given the person's
/// password, so a build counts only once it was checked.
std::string researchSiteScript(const NativeUpdates& updates) {
  constexpr auto kScript = "native-automation/scc-adapter.js";
  const auto& build = updates.pageBuild();
  return std::string(
      textOf(build ? build->file(kScript) : readFile(resource("Web") / kScript, kLongestScript)));
}

}  // namespace

Services::Services(const Surroundings& surroundings, Preferences stored, PageHost& host,
                   DesktopSettingsController::MainWindow window)
    : transitFolder(surroundings.transitFolder()),
      preferences(std::move(stored)),
      network(surroundings.networkState()),
      http(surroundings.http),
      offlineKeys(surroundings.keyringLabel),
      principalKeys(surroundings.keyringLabel, "law.velmor.desktop.auth.principal.v1"),
      // The key of what lies there may be in the keyring of another desktop.
      accounts(offlineKeys,
               [this](std::string folder) -> Task<> {
                 co_await vault.run([folder](OfflineVault& files) { files.putAside(folder); });
               }),
      vault(std::make_unique<OfflineVault>(surroundings.dataFolder / "VelmorDesktopOffline.v1", accounts,
                                           clock)),
      websiteData(preferences, surroundings.dataFolder / "profiles", surroundings.web),
      researchSiteData(preferences, surroundings.dataFolder / "profiles", surroundings.web, "scc-profile."),
      signInWindow(surroundings.web),
      signInBrowser(*network, preferences, surroundings.openOutside),
      googleSignIn(surroundings.googleInBrowser ? static_cast<WebSignIn&>(signInBrowser) : signInWindow),
      webBuilds({.configuration = surroundings.updates,
                 .folder = surroundings.dataFolder / "VelmorDesktopUpdates-v1",
                 .transitFolder = transitFolder,
                 .keyringLabel = surroundings.keyringLabel,
                 .http = http,
                 .authorization = [this](bool forceRefresh) -> Task<UpdateAuthorization> {
                   const auto session = co_await auth.getSession(forceRefresh);
                   co_return {.ownerId = session.principal ? session.principal->userId : "",
                              .generation = session.generation,
                              .idToken = session.idToken.value_or("")};
                 },
                 .fence = fence,
                 .runtime = runtime,
                 .clock = clock}),
      identityProvider(http, principalKeys, {.google = googleSignIn, .apple = signInWindow}),
      auth({.fence = fence,
            .accounts = accounts,
            .runtime = runtime,
            .identity = identity,
            .listener = followers,
            .keys = principalKeys,
            .preferences = preferences,
            .http = http,
            .clock = clock,
            .dataFolder = surroundings.dataFolder}),
      signIn(auth, identity, fence, surroundings.openOutside,
             [&host]() -> Task<bool> { co_return co_await host.closeUnsaved(); }),
      signInSheet(signIn, [&host] { host.followSession(); }),
      accountApi(http, {.fence = fence,
                        .read = [this](bool forceRefresh) -> Task<NativeSessionSnapshot> {
                          co_return co_await auth.getSession(forceRefresh);
                        },
                        .eraseAccount = [this](std::string ownerId) -> Task<> {
                          co_await auth.eraseAccount(std::move(ownerId));
                        }}),
      content({.http = http,
               .route = surroundings.http,
               .vault = vault,
               .accounts = accounts,
               .idToken = [this](bool renew) -> Task<std::string> { co_return co_await auth.idToken(renew); },
               .transitFolder = transitFolder,
               .openOutside = surroundings.openOutside,
               .openResearch = [&host](const std::string& url,
                                       const OfflineAccount& account) { host.openResearch(url, account); },
               .clock = clock}),
      offline({.vault = vault,
               .accounts = accounts,
               .http = content.http,
               .cache = content.cache,
               .urls = content.urls,
               .network = *network,
               .clock = clock}),
      replies(
          {.vault = vault, .accounts = accounts, .assets = content.assets, .transitFolder = transitFolder}),
      account({.http = accountApi,
               .auth = auth,
               .fence = fence,
               .clock = clock,
               .keys = offlineKeys,
               .openOutside = surroundings.openOutside,
               .closeUnsaved = [&host]() -> Task<bool> { co_return co_await host.closeUnsaved(); }}),
      research({.captures = {.vault = vault, .accounts = accounts, .transitFolder = transitFolder},
                .keyringLabel = surroundings.keyringLabel}),
      researchApi(
          {.http = http,
           .accounts = accounts,
           .network = *network,
           .idToken = [this](bool renew) -> Task<std::string> { co_return co_await auth.idToken(renew); }}),
      runs({.vault = vault,
            .captures = research.captures,
            .browser = browser,
            .accounts = accounts,
            .fence = fence,
            .network = *network,
            .clock = clock},
           researchApi),
      browser({.accounts = accounts,
               .fence = fence,
               .runs = runs,
               .logins = research.logins,
               .saved = {.vault = vault,
                         .accounts = accounts,
                         .captures = research.captures,
                         .assets = content.assets,
                         .files = content.files},
               .websiteData = researchSiteData,
               .transitFolder = transitFolder,
               .pageScript = [this] { return researchSiteScript(updates); },
               .openOutside = surroundings.openOutside,
               .showMainWindow = [&host] { bringToFront(host.window().get()); },
               .clock = clock}),
      speech(
          fence, surroundings.applicationId, [&host] { return host.isActive(); }, clock),
      settings({.auth = auth,
                .fence = fence,
                .accounts = accounts,
                .vault = vault,
                .network = *network,
                .appearance = appearance,
                .signInSheet = signInSheet,
                .accountWindow = account.window,
                .research = research,
                .researchSiteData = researchSiteData,
                .browser = browser,
                .files = content.files,
                .webBuilds = webBuilds,
                .manualUpdates = surroundings.manualUpdates,
                .mainWindow = std::move(window),
                .clock = clock}) {
  addRuntimePlugin(plugins, runtime, host);
  addDevicePlugins(plugins, appearance, *network, host);
  addAuthPlugin(plugins, auth, signInSheet, runtime, host);
  addUpdatesPlugin(plugins, updates);
  addOfflinePlugin(plugins, {offline, replies, vault, accounts});
  addContentPlugin(plugins, offline);
  addArtifactsPlugin(plugins, content.artifacts);
  addFilesPlugin(plugins, content, host);
  addComputerUsePlugin(plugins, {research.logins, browser, runs, researchApi, settings.window});
  addSpeechPlugin(plugins, speech.service);
}

}  // namespace velmor
