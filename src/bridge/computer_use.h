#pragma once

#include "bridge/plugins.h"
#include "browser/scc_browser.h"
#include "settings/settings_controller.h"

namespace velmor {

/// `VelmorAutomation`: research on the outside legal site.
void addComputerUsePlugin(Plugins& plugins, DesktopSettingsController& settings, SCCBrowser& browser);

}  // namespace velmor
