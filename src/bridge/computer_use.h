#pragma once

#include "bridge/plugins.h"
#include "browser/scc_browser.h"
#include "research/scc_credential_store.h"
#include "runs/computer_use_api.h"
#include "runs/run_services.h"
#include "settings/settings_controller.h"

namespace velmor {

struct ComputerUseServices {
  SCCCredentialStore& logins;
  SCCBrowser& browser;
  RunServices& runs;
  ComputerUseAPI& api;
  DesktopSettingsController& settings;
};

/// `VelmorAutomation`: research on the outside legal site.
void addComputerUsePlugin(Plugins& plugins, const ComputerUseServices& services);

}  // namespace velmor
