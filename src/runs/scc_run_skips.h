#pragma once

#include <string>

#include "browser/scc_run_browser.h"
#include "runs/scc_run_activity.h"
#include "runs/scc_run_store.h"

namespace velmor {

/// Gives up one planned search, so that its run goes on with the next. The wish stands in the record until it
/// is fulfilled, which may be after a restart. Main loop only.
class SCCRunSkips {
 public:
  struct Collaborators {
    SCCRunStore& store;
    SCCRunActivity& activity;
    SCCRunBrowser& browser;
    const MobileAccountCoordinator& accounts;
  };
  explicit SCCRunSkips(const Collaborators& with) : with_(with) {}

  using Reason = SCCRunRecord::SkipReason;
  /// Returns the run's summary as `run`, and as `skipped` whether the search is skipped or about to be.
  /// Throws `OfflineError::notFound` for a run without a plan, `DesktopFailure::manual` when the search can't
  /// be skipped now, and as the save does. A time-out interrupts the search without waiting for the save.
  Task<Json> skip(std::string id, std::string queryID, Reason reason, OfflineAccount account);

  /// Fulfils the wish, if there is one and its search is the next, and returns whether it did. The run is
  /// then queued, and saved if that is possible. Never fails.
  Task<bool> markQuerySkipped(std::string id, OfflineAccount account);

 private:
  Json reply(const std::string& id, bool skipped, const OfflineAccount& account) const;

  Collaborators with_;
};

}  // namespace velmor
