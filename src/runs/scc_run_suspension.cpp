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
      answered_(observe<SCCServiceAnswered>([this](const auto&) {
        if (!with_.activity.signingIn) retryDelay_ = kFirstRetry;
      })) {}

void SCCRunSuspension::suspend() {
  with_.activity.suspended = true;
  if (!with_.activity.execution) return;
  SCCRunRecord* record = with_.store.find(with_.activity.execution->runID);
  if (record != nullptr && record->goesOn()) {
    const auto reduced =
        SCCRunFailure::of(std::make_exception_ptr(Cancelled()), {.status = record->status()});
    record->stop(reduced.status, reduced.error, with_.clock.date());
  }
  with_.activity.execution->task.cancel();
  with_.browser.cancel(true);
}

void SCCRunSuspension::suspendAndReset() {
  with_.activity.suspended = true;
  with_.store.reset();
}

Task<> SCCRunSuspension::resumeSuspendedRuns(OfflineAccount account) {
  co_await with_.store.ensureLoaded(account);
  with_.activity.suspended = false;
  const auto goesOn = [hasLogin =
                           std::exchange(with_.activity.hasNewLogin, false)](const SCCRunRecord& record) {
    return record.isAutoPaused() || (hasLogin && waitsForPerson(record));
  };
  co_await requeue(goesOn, account);
  with_.worker.startWorker(account);
}

Task<> SCCRunSuspension::resumeWaitingRuns(OfflineAccount account) {
  co_await with_.store.ensureLoaded(account);
  co_await requeue(&waitsForPerson, account);
  with_.worker.startWorker(account);
}

Task<> SCCRunSuspension::requeue(std::function<bool(const SCCRunRecord&)> waits, OfflineAccount account) {
  for (const auto& id : with_.store.ids()) {
    // One that has just stopped still saves and tells so.
    const auto& execution = with_.activity.execution;
    if (execution && execution->runID == id && waits(with_.store.require(id))) {
      const auto ending = execution->task;
      co_await endOf(ending);
    }
    with_.accounts.ensureCurrent(account);
    SCCRunRecord* record = with_.store.find(id);
    if (record == nullptr || !waits(*record)) continue;
    record->requeue();
    co_await endOf(with_.store.persist(id, account));
  }
}

void SCCRunSuspension::scheduleRetry() {
  const auto isLeft = [this](const std::string& id) {
    const SCCRunRecord& record = with_.store.require(id);
    return record.owesService() || record.isAutoPaused();
  };
  const bool hasWork = with_.store.hasUnsaved() || std::ranges::any_of(with_.store.ids(), isLeft);
  if (!hasWork || with_.activity.suspended || retry_.runs()) return;
  retry_ = spawn([this]() -> Task<> { co_await retry(); });
}

Task<> SCCRunSuspension::retry() {
  const auto begin = with_.clock.now();
  // In steps, because the delay may become shorter meanwhile.
  for (auto left = retryDelay_; left > left.zero(); left = begin + retryDelay_ - with_.clock.now()) {
    co_await with_.clock.sleep(std::min<Clock::Duration>(left, kFirstRetry));
  }
  retryDelay_ = std::min<Clock::Duration>(2 * retryDelay_, kLastRetry);
  const auto& account = with_.store.account();
  if (!account || with_.activity.suspended || !with_.network.connected()) co_return;
  co_await resumeSuspendedRuns(*account);
}

}  // namespace velmor
