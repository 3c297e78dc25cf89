#pragma once

#include <vector>

#include "browser/scc_run_browser.h"
#include "core/notifications.h"
#include "runs/run_services.h"

namespace velmor {

/// Stops research when the computer, the account or the login of the research site can't go on with it. What
/// brings it back is `DesktopLifecycle`. Build it before what keeps the account's content: research must have
/// stopped when that is closed.
class ResearchLifecycle {
 public:
  ResearchLifecycle(RunServices& runs, SCCRunBrowser& browser);

 private:
  std::vector<Observer> observers_;
};

}  // namespace velmor
