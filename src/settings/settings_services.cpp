#include "settings/settings_services.h"

namespace velmor {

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
            co_await browser.disconnect(std::move(account));
          },
          .clock = with.clock})),
      window({.model = model,
              .appearance = with.appearance,
              .signInSheet = with.signInSheet,
              .accountWindow = with.accountWindow,
              .loginSheet = with.research.loginSheet,
              .mainWindow = with.mainWindow}) {}

}  // namespace velmor
