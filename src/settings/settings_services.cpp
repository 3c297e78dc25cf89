/*
 * Puts the settings together in layers: a quiet keychain, a login store over it, the model that
 * uses the store, and the window that shows the model. Work that belongs to the browser, the
 * website data and the updater reaches the model as small functions. These hold references, so the
 * collaborators must outlive the model.
 */
#include "settings/settings_services.h"

namespace velmor {
namespace {

ManualUpdates manualUpdates(UpdateServices& webBuilds) {
  // The coroutine lambdas read webBuilds from their closure even after a wait, so the closure must
  // outlive a running task.
  return {
      .status = [&webBuilds] { return webBuilds.updates.status(); },
      .check = [&webBuilds](auto authorization) -> Task<> {
        co_await webBuilds.updates.checkForUpdate(std::move(authorization), false);
      },
      .enrollmentRecord = [&webBuilds]() -> Task<Json> { co_return co_await webBuilds.enrollmentRecord(); }};
}

}  // namespace

SettingsServices::SettingsServices(const Collaborators& with)
    : quietKeys(with.research.loginKeys.quiet()),
      quietLogins(quietKeys, with.accounts),
      model(std::make_shared<DesktopSettingsModel>(DesktopSettingsModel::Collaborators{
          .auth = with.auth,
          .fence = with.fence,
          .accounts = with.accounts,
          .vault = with.vault,
          .network = with.network,
          .logins = with.research.logins,
          .quietLogins = quietLogins,
          .hasSCCProfile = [&data = with.researchSiteData](
                               const auto& account) { return data.has(account.directoryName()); },
          .disconnectSCC = [&browser = with.browser](OfflineAccount account) -> Task<> {
            // The account comes by value, so the coroutine has its own while it waits.
            co_await browser.disconnect(std::move(account));
          },
          .manualUpdates = with.manualUpdates ? std::optional(manualUpdates(with.webBuilds)) : std::nullopt,
          .clock = with.clock})),
      window({.model = model,
              .appearance = with.appearance,
              .signInSheet = with.signInSheet,
              .accountWindow = with.accountWindow,
              .loginSheet = with.research.loginSheet,
              .files = with.files,
              .mainWindow = with.mainWindow}) {}

}  // namespace velmor
