#pragma once

#include "browser/scc_run_queue.h"
#include "core/desktop_failure.h"

namespace velmor {

/// In place of the research runs, which this program does not have yet: there never is one.
class IdleRuns : public SCCRunQueue {
 public:
  Task<> refreshBrowserStatus(OfflineAccount) override { co_return; }
  Task<> resumeWaitingRuns(OfflineAccount) override { co_return; }
  Task<> skipSearch(Json, OfflineAccount) override {
    throw DesktopFailure::unsupported();
    co_return;
  }
};

}  // namespace velmor
