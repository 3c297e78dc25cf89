#pragma once

#include "browser/scc_run_browser.h"
#include "core/notifications.h"
#include "runs/scc_run_activity.h"
#include "runs/scc_run_store.h"

namespace velmor {

/// Shows in the research browser the run that matters most, and how many others wait. Follows by itself what
/// is saved. Main loop only.
class SCCRunDisplay {
 public:
  SCCRunDisplay(SCCRunStore& store, const SCCRunActivity& activity, SCCRunBrowser& browser);

  /// For a browser that has just opened. Fails as the load does.
  Task<> refreshBrowserStatus(OfflineAccount account);

 private:
  void updateBrowserStatus();

  SCCRunStore& store_;
  const SCCRunActivity& activity_;
  SCCRunBrowser& browser_;
  Observer changes_, passes_;
};

}  // namespace velmor
