#pragma once

#include "bridge/page_host.h"
#include "bridge/plugins.h"
#include "browser/scc_browser.h"
#include "research/research_services.h"

namespace velmor {

/// `VelmorAutomation`: research on the outside legal site.
void addComputerUsePlugin(Plugins& plugins, ResearchServices& research, SCCBrowser& browser,
                          const PageHost& host);

}  // namespace velmor
