#pragma once

#include <chrono>
#include <functional>

#include "runs/scc_run_worker.h"

namespace velmor {

/// Stops runs when the computer can't go on with them, and brings back those that no person has stopped. Main
/// loop only.
class SCCRunSuspension {
 public:
  struct Collaborators {
    SCCRunStore& store;
    SCCRunActivity& activity;
    SCCRunWorker& worker;
    SCCRunBrowser& browser;
    const MobileAccountCoordinator& accounts;
    const NetworkState& network;
    Clock& clock;
  };
  explicit SCCRunSuspension(const Collaborators& with);

  /// No run starts until `resumeSuspendedRuns`, and the one that is executed pauses: before quitting and
  /// sleeping, without a network, and when the login of the research site changes.
  void suspend();
  /// For a session that is locked: the runs are dropped and go on once they are loaded again.
  void suspendAndReset();

  /// Queues what was not paused by the person, and after a new login also what waited for one. Fails as the
  /// load does, or when the account ends; a run that can't be saved doesn't hold up the others.
  Task<> resumeSuspendedRuns(OfflineAccount account);
  /// The same for runs that waited for the person to sign in at the research site.
  Task<> resumeWaitingRuns(OfflineAccount account);

 private:
  Task<> requeue(std::function<bool(const SCCRunRecord&)> waits, OfflineAccount account);
  void scheduleRetry();
  Task<> retry();

  static constexpr auto kFirstRetry = std::chrono::seconds(30);
  static constexpr auto kLastRetry = std::chrono::minutes(10);

  Collaborators with_;
  /// Doubles until the service answers, so that nobody hammers one that is down. While the research site lets
  /// nobody in, the answers of the service say nothing.
  Clock::Duration retryDelay_ = kFirstRetry;
  Held<> retry_;
  Observer passEnded_, answered_;
};

}  // namespace velmor
