#pragma once

#include <optional>
#include <string>

#include "core/notifications.h"
#include "platform/network_state.h"
#include "runs/scc_run_execution.h"

namespace velmor {

/// At the end of a pass no run has the research browser: a source that the page asked for meanwhile can open.
struct SCCRunPassEnded {
  OfflineAccount account;
};

/// Saves what could not be saved, tells the service what it is owed, and executes the queued runs one after
/// another. Wakes by itself whenever `SCCRunChanged` tells of a change after which a run can start. Whoever
/// leaves nothing but a message to the service calls `startWorker`. Main loop only.
class SCCRunWorker {
 public:
  struct Collaborators {
    SCCRunStore& store;
    SCCRunActivity& activity;
    SCCRunSkips& skips;
    SCCRunMessages& messages;
    SCCRunExecution& executions;
    const MobileAccountCoordinator& accounts;
    const NetworkState& network;
  };
  explicit SCCRunWorker(const Collaborators& with);

  /// Does nothing while a worker runs, while a source is being opened, suspended or offline.
  void startWorker(const OfflineAccount& account);

 private:
  bool mayWork() const;
  /// The run that waits longest; none while one waits for the person to sign in.
  std::optional<std::string> nextRun() const;
  void startNextRun();

  Task<> runWorker(OfflineAccount account);
  Task<> sendOwed(OfflineAccount account);
  Task<> executeRun(std::string id, OfflineAccount account, const Running<>& task);

  Collaborators with_;
  std::optional<Running<>> worker_;
  Observer changes_;
};

}  // namespace velmor
