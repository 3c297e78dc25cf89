#pragma once

#include <chrono>
#include <functional>

#include "core/growing_pause.h"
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
    SCCRunMessages& messages;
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
  /// Paused by itself, or owed to the service.
  bool isLeft(const std::string& id) const;
  void scheduleRetry();
  Task<> retry();
  Task<bool> reachesService();

  /// Also the longest pause while nobody answers, because nothing tells when a public network lets somebody
  /// through.
  static constexpr auto kFirstRetry = std::chrono::seconds(30);
  static constexpr auto kLastRetry = std::chrono::minutes(10);

  Collaborators with_;
  /// Until the service serves a run. While the research site lets nobody in, even that says nothing.
  GrowingPause pause_{kFirstRetry, kLastRetry};
  /// By the service, since the last retry began to wait.
  bool isAnswered_ = false;
  Clock::Instant nextRetry_;
  Held<> retry_;
  Observer passEnded_, answered_;
};

}  // namespace velmor
