/*
 * Pauses the executed run when work has to stop, queues paused runs again later, and retries by
 * itself what is left over. `suspend` sets `activity.suspended`, which keeps the worker from
 * starting; `resumeSuspendedRuns` clears it, requeues and starts the worker. When a worker pass
 * ends with work left, `scheduleRetry` spawns `retry`, which waits and then takes that same path.
 * `pause_`, `nextRetry_` and `isAnswered_` are shared with the observer of the service's answers,
 * so an answer can shorten a wait that has begun.
 */
#include "runs/scc_run_suspension.h"

#include <algorithm>
#include <utility>

#include "core/end_of.h"
#include "runs/scc_run_failure.h"

namespace velmor {
namespace {

/// At the research site.
bool waitsForPerson(const SCCRunRecord& record) {
  return record.status() == SCCRunRecord::Status::needsConnection;
}

}  // namespace

SCCRunSuspension::SCCRunSuspension(const Collaborators& with)
    : with_(with),
      passEnded_(observe<SCCRunPassEnded>([this](const auto&) { scheduleRetry(); })),
      answered_(observe<SCCServiceAnswered>([this](const auto& answer) {
        isAnswered_ = true;
        if (!answer.hasServed || with_.activity.signingIn) return;
        pause_.reset();
        // A `retry` that sleeps now compares the clock with this after each step, so it goes on
        // after at most one step of 30 seconds.
        nextRetry_ = with_.clock.now();
      })) {}

void SCCRunSuspension::suspend() {
  with_.activity.suspended = true;
  with_.activity.unknownSince.clear();
  // What comes next may be another network.
  pause_.reset();
  retry_.cancel();
  if (!with_.activity.execution) return;
  SCCRunRecord* record = with_.store.find(with_.activity.execution->runID);
  if (record != nullptr && record->goesOn()) {
    // Stopped before its task is cancelled, so the record has its new status by the time the
    // execution ends.
    const auto reduced =
        SCCRunFailure::of(std::make_exception_ptr(Cancelled()),
                          {.status = record->status(), .connected = with_.network.connected()});
    record->stop(reduced.status, reduced.error, with_.clock.date());
  }
  with_.activity.execution->task.cancel();
  with_.browser.cancel(true);
}

void SCCRunSuspension::suspendAndReset() {
  with_.activity.suspended = true;
  pause_.reset();
  retry_.cancel();
  with_.store.reset();
}

Task<> SCCRunSuspension::resumeSuspendedRuns(OfflineAccount account) {
  co_await with_.store.ensureLoaded(account);
  // Only after the load: when that fails, the runs stay suspended.
  with_.activity.suspended = false;
  const auto goesOn = [hasLogin =
                           std::exchange(with_.activity.hasNewLogin, false)](const SCCRunRecord& record) {
    return record.isAutoPaused() || (hasLogin && waitsForPerson(record));
  };
  // Before `requeue`, which takes the ids once at its start and would miss runs recovered later.
  if (with_.store.hasUnread()) co_await with_.store.recoverUnread(account);
  co_await requeue(goesOn, account);
  with_.worker.startWorker(account);
}

Task<> SCCRunSuspension::resumeWaitingRuns(OfflineAccount account) {
  co_await with_.store.ensureLoaded(account);
  co_await requeue(&waitsForPerson, account);
  // Does nothing while `suspended` is set, which this method leaves as it is; the runs are queued
  // all the same.
  with_.worker.startWorker(account);
}

Task<> SCCRunSuspension::requeue(std::function<bool(const SCCRunRecord&)> waits, OfflineAccount account) {
  for (const auto& id : with_.store.ids()) {
    // One that has just stopped still saves and tells so.
    const auto& execution = with_.activity.execution;
    if (execution && execution->runID == id && waits(with_.store.require(id))) {
      // A copy, because the worker resets `activity.execution` before the task has ended.
      const auto ending = execution->task;
      co_await endOf(ending);
    }
    with_.accounts.ensureCurrent(account);
    // Looked up anew, since the record may have gone or changed during the wait.
    SCCRunRecord* record = with_.store.find(id);
    if (record == nullptr || !waits(*record)) continue;
    record->requeue();
    co_await endOf(with_.store.persist(id, account));
  }
}

bool SCCRunSuspension::isLeft(const std::string& id) const {
  const SCCRunRecord& record = with_.store.require(id);
  return record.owesService() || record.isAutoPaused();
}

void SCCRunSuspension::scheduleRetry() {
  const bool hasWork = with_.store.hasUnsaved() || with_.store.hasUnread() ||
                       std::ranges::any_of(with_.store.ids(), [this](const auto& id) { return isLeft(id); });
  if (!hasWork || with_.activity.suspended || retry_.runs()) return;
  retry_ = spawn([this]() -> Task<> { co_await retry(); });
}

Task<> SCCRunSuspension::retry() {
  const bool isAnswered = std::exchange(isAnswered_, false) || co_await reachesService();
  pause_.limit(isAnswered ? Clock::Duration(kLastRetry) : kFirstRetry);
  do {
    nextRetry_ = with_.clock.now() + pause_.next();
    // In steps, because it may come earlier.
    while (with_.clock.now() < nextRetry_) {
      // With 70 seconds left it sleeps 30, 30 and 10, unless an answer moves `nextRetry_` forward.
      co_await with_.clock.sleep(std::min<Clock::Duration>(nextRetry_ - with_.clock.now(), kFirstRetry));
    }
  } while (!isAnswered && !co_await reachesService());
  const auto& account = with_.store.account();
  // All of this may have changed during the sleep. After this return the next retry comes only
  // with the end of another pass.
  if (!account || with_.activity.suspended || !with_.network.connected()) co_return;
  co_await resumeSuspendedRuns(*account);
}

/// One request shows it, in place of all that waits and is saved at every step.
Task<bool> SCCRunSuspension::reachesService() {
  const auto ids = with_.store.ids();
  const auto waiting = std::ranges::find_if(ids, [this](const auto& id) { return isLeft(id); });
  // Unsaved and unread runs need the vault, so they are tried without asking the service.
  if (waiting == ids.end() || with_.store.hasUnsaved() || with_.store.hasUnread()) co_return true;
  const auto reply = co_await outcome(with_.messages.lookUp(*waiting, with_.store.account().value()));
  // A refusal also shows that the service is there; only a lost network counts as no answer.
  co_return !SCCRunFailure::isLostNetwork(reply.failure());
}

}  // namespace velmor
