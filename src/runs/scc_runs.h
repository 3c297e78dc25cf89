#pragma once

#include "platform/network_state.h"
#include "runs/scc_run_state.h"
#include "runs/scc_run_store.h"

namespace velmor {

/// Starts research runs and tells of them: the page's commands, with its options and replies. They throw
/// `DesktopFailure`, `OfflineError::notFound` for an unknown run, and as the load and the saves do. Main loop
/// only.
class SCCRuns {
 public:
  struct Collaborators {
    SCCRunStore& store;
    SCCRunState& state;
    const MobileAccountCoordinator& accounts;
    const NetworkState& network;
    Clock& clock;
  };
  explicit SCCRuns(const Collaborators& with) : with_(with) {}

  /// Queues a new run. For a submission that came before it gives the run that exists, and with `resume`
  /// queues that one again if it has stopped.
  Task<Json> start(Json options, OfflineAccount account);
  Task<Json> getRun(Json options, OfflineAccount account);
  /// Newest first, at most 100; with `parent` only those of that conversation.
  Task<Json> listRuns(Json options, OfflineAccount account);
  /// Attaches a run to a later turn of its conversation.
  Task<Json> bindParent(Json options, OfflineAccount account);

 private:
  Task<> create(Json request, OfflineAccount account);
  /// Throws `DesktopFailure::invalidInput` when this is another question under an id that is taken.
  Task<> joinRun(Json request, OfflineAccount account);
  Task<> resumeRun(Json request, OfflineAccount account);
  Task<> bind(std::string id, Json parent, OfflineAccount account);
  void requireNetwork(const char* message) const;
  Json reply(const std::string& id, const OfflineAccount& account);

  Collaborators with_;
};

}  // namespace velmor
