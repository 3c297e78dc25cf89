#pragma once

#include <optional>
#include <string>

#include "runs/scc_run_ending.h"
#include "runs/scc_run_search.h"

namespace velmor {

/// Carries out one research run: gets its plan, works through the searches and publishes the findings. Main
/// loop only.
class SCCRunExecution {
 public:
  struct Collaborators {
    SCCRunStore& store;
    SCCRunActivity& activity;
    SCCRunClient& client;
    SCCRunSkips& skips;
    SCCRunSearch& searches;
    SCCRunFindings& findings;
    SCCRunMessages& messages;
    SCCRunEnding& ending;
    SCCRunBrowser& browser;
    const MobileAccountCoordinator& accounts;
    Clock& clock;
  };
  explicit SCCRunExecution(const Collaborators& with) : with_(with) {}

  /// Never fails, and goes on with what a run leaves behind also when its task is cancelled: what became of
  /// the run stands in its record.
  Task<> execute(std::string id, OfflineAccount account);

 private:
  struct Work {
    std::string id;
    /// Under an id of its own, because a run can be executed again while its last execution ends.
    SCCHolder holder;
    bool isPrepared = false;
  };
  Task<> carryOut(Work& work);
  Task<> plan(Work& work);
  /// After a request for a plan has failed. `since` is what `SCCRunActivity::unknownSince` said of earlier
  /// ones.
  Task<> ensureMayBeKnown(Work& work, std::optional<Clock::Instant> since);
  Task<> prepareBrowser(Work& work);
  Task<> searchAll(Work& work);
  Task<> search(Work& work);
  /// Lets the record take a step and saves it, unless the run was stopped meanwhile.
  Task<> take(Work& work, void (SCCRunRecord::*step)());

  Collaborators with_;
};

}  // namespace velmor
