#pragma once

#include "runs/scc_run_suspension.h"

namespace velmor {

/// What the page can ask for with research runs: its commands, with its options and replies. They throw
/// `DesktopFailure`, `OfflineError::notFound` for an unknown run, and as the load and the saves do. Main loop
/// only.
class SCCRunCommands {
 public:
  struct Collaborators {
    SCCRunStore& store;
    SCCRunActivity& activity;
    SCCRunSkips& skips;
    SCCRunEnding& ending;
    SCCRunWorker& worker;
    SCCRunBrowser& browser;
    const MobileAccountCoordinator& accounts;
    const NetworkState& network;
    Clock& clock;
  };
  explicit SCCRunCommands(const Collaborators& with) : with_(with) {}

  /// Queues a new run, which wakes the worker. For a submission that came before it gives the run that
  /// exists, and with `resume` queues that one again if it has stopped.
  Task<Json> start(Json options, OfflineAccount account);
  Task<Json> getRun(Json options, OfflineAccount account);
  /// Newest first, at most 100; with `parent` only those of that conversation.
  Task<Json> listRuns(Json options, OfflineAccount account);
  /// Attaches a run to a later turn of its conversation.
  Task<Json> bindParent(Json options, OfflineAccount account);

  /// Only for the search that runs, and only in a conversation.
  Task<Json> pauseRun(Json options, OfflineAccount account);
  Task<Json> skipSearch(Json options, OfflineAccount account);
  /// With `queuedOnly`, refused once the run has begun.
  Task<Json> cancel(Json options, OfflineAccount account);

 private:
  Task<> create(Json request, OfflineAccount account);
  /// Throws `DesktopFailure::invalidInput` when this is another question under an id that is taken.
  Task<> joinRun(Json request, OfflineAccount account);
  Task<> resumeRun(Json request, OfflineAccount account);
  Task<> bind(std::string id, Json parent, OfflineAccount account);
  Task<> concludeCancelled(std::string id, OfflineAccount account);
  void requireNetwork(const char* message) const;
  Json reply(const std::string& id, const OfflineAccount& account);

  Collaborators with_;
};

}  // namespace velmor
