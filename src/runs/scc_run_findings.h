#pragma once

#include <string>

#include "core/task.h"
#include "runs/scc_run_store.h"

namespace velmor {

/// Ends a run by what it has found: merges it, saves it as the run's findings, and leaves the report for the
/// service in the record, in place of a control message. Sends nothing itself. What the person or another
/// part made of the run's status meanwhile stays. Main loop only.
class SCCRunFindings {
 public:
  struct Collaborators {
    SCCRunStore& store;
    SCCCaptureStore& captures;
    const MobileAccountCoordinator& accounts;
    Clock& clock;
  };
  explicit SCCRunFindings(const Collaborators& with) : with_(with) {}

  /// Completes a run whose whole findings were saved before; false when they were not, and nothing changed.
  /// Fails only as `SCCRunStore::persist`.
  Task<bool> completeRun(std::string id, OfflineAccount account);

  enum class Part {
    all,   // The last search has ended: the run becomes completed.
    some,  // It stopped before. Its status, which the caller has set, stays.
  };
  /// Throws `DesktopFailure::invalidInput` for a run without a plan, `SCCControlFailure` for `all` when
  /// nothing was found but searches were skipped, and as the saves do; what the service was owed before then
  /// stays owed.
  Task<> publishFindings(std::string id, Part part, OfflineAccount account);

 private:
  /// Throws `OfflineError::accountChanged` when the run is gone.
  SCCRunRecord& current(const std::string& id);
  Task<> showStage(std::string id, SCCRunRecord::Status status, std::string stage, OfflineAccount account);

  Collaborators with_;
};

}  // namespace velmor
