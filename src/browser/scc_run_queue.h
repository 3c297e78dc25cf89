#pragma once

#include "core/json.h"
#include "core/task.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

/// The research runs as the research browser sees them.
class SCCRunQueue {
 public:
  virtual ~SCCRunQueue() = default;
  /// Leads to `SCCRunBrowser::updateRunStatus`.
  virtual Task<> refreshBrowserStatus(OfflineAccount account) = 0;
  /// The person has signed in on the site: runs that waited for it go on.
  virtual Task<> resumeWaitingRuns(OfflineAccount account) = 0;
  /// `options` name the run and the search, `runId` and `queryId`. Throws `DesktopFailure`.
  virtual Task<> skipSearch(Json options, OfflineAccount account) = 0;
};

}  // namespace velmor
