#pragma once

#include "runs/scc_run_suspension.h"

namespace velmor {

/// What a person can do with a run: the page's commands, with its options and replies. They throw
/// `DesktopFailure`, `OfflineError::notFound` for an unknown run, and as the load and the saves do. Main loop
/// only.
class SCCRunControls {
 public:
  struct Collaborators {
    SCCRunStore& store;
    SCCRunState& state;
    SCCRunSkips& skips;
    SCCRunEnding& ending;
    SCCRunWorker& worker;
    SCCRunBrowser& browser;
    Clock& clock;
  };
  explicit SCCRunControls(const Collaborators& with) : with_(with) {}

  /// Only for the search that runs, and only in a conversation.
  Task<Json> pauseRun(Json options, OfflineAccount account);
  Task<Json> skipSearch(Json options, OfflineAccount account);
  /// With `queuedOnly`, refused once the run has begun.
  Task<Json> cancel(Json options, OfflineAccount account);

 private:
  Task<> concludeCancelled(std::string id, OfflineAccount account);

  Collaborators with_;
};

}  // namespace velmor
