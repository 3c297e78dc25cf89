#pragma once

#include "core/notifications.h"
#include "core/spawn.h"
#include "runs/scc_run_store.h"

namespace velmor {

/// Removes old runs whenever no run is executed: all but the hundred that finished last, and those on which
/// something depends, as a message to the service, a case in which their findings are filed, or a saved
/// judgement. Main loop only.
class SCCRunPruning {
 public:
  SCCRunPruning(SCCRunStore& store, Isolated<OfflineVault>& vault);

  /// Fails as the vault does; what is left is removed the next time.
  Task<> pruneFinishedRuns(OfflineAccount account);

 private:
  std::vector<std::string> oldRuns();
  bool mayRemove(const std::string& id);
  Task<> remove(std::string id, bool hasFindings, OfflineAccount account);

  SCCRunStore& store_;
  Isolated<OfflineVault>& vault_;
  Held<> pruning_;
  Observer passes_;
};

}  // namespace velmor
