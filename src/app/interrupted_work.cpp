#include "app/interrupted_work.h"

#include "core/outcome.h"

namespace velmor {

Task<> resumeInterruptedWork(RunServices& runs, OfflineRuntime& offline,
                             const MobileAccountCoordinator& accounts) {
  // Side by side: each may wait a minute for a service that has fallen silent, and the other one's may
  // answer.
  const Part<> research(
      [&]() -> Task<> { co_await runs.suspension.resumeSuspendedRuns(accounts.requireAccount()); });
  co_await outcome(offline.initialize());
  co_await outcome(offline.synchronizeSubscriptions(OfflineRuntime::Sync::ifDue));
  co_await stopIfCancelled();
  co_await research;
}

}  // namespace velmor
