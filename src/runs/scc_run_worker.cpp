#include "runs/scc_run_worker.h"

#include <algorithm>

#include "core/end_of.h"
#include "runs/scc_run_failure.h"

namespace velmor {

SCCRunWorker::SCCRunWorker(const Collaborators& with)
    : with_(with), changes_(observe<SCCRunChanged>([this](const auto&) { startNextRun(); })) {
  with_.store.onReset([this] {
    if (with_.activity.execution) with_.activity.execution->task.cancel();
    if (worker_) worker_->cancel();
  });
}

bool SCCRunWorker::mayWork() const {
  return !with_.activity.suspended && !with_.activity.sourceOperation && with_.network.connected();
}

std::optional<std::string> SCCRunWorker::nextRun() const {
  std::optional<std::string> next;
  std::string since;
  for (const auto& id : with_.store.ids()) {
    const SCCRunRecord& record = with_.store.require(id);
    if (record.status() == SCCRunRecord::Status::needsConnection) return std::nullopt;
    if (!with_.store.isRunnable(id)) continue;
    const auto created = record.createdAt();
    if (next && created >= since) continue;
    next = id;
    since = created;
  }
  return next;
}

void SCCRunWorker::startWorker(const OfflineAccount& account) {
  // One that was cancelled before it began has ended, but never came to say so.
  if ((worker_ && !worker_->ended()) || !mayWork()) return;
  worker_ = spawn([this, account]() -> Task<> {
    co_await outcome(runWorker(account));
    worker_.reset();
    notify(SCCRunPassEnded{account});
    startNextRun();
  });
}

void SCCRunWorker::startNextRun() {
  if (with_.store.account() && nextRun()) startWorker(*with_.store.account());
}

Task<> SCCRunWorker::runWorker(OfflineAccount account) {
  with_.accounts.ensureCurrent(account);
  co_await with_.store.saveUnsaved(account);
  co_await sendOwed(account);
  while (true) {
    co_await stopIfCancelled();
    with_.accounts.ensureCurrent(account);
    const auto id = nextRun();
    if (!id || !mayWork()) co_return;
    Running<> execution;
    execution = spawnLasting([&]() -> Task<> { co_await executeRun(*id, account, execution); });
    // Also when cancelled, or a second run would start beside it.
    co_await endOf(execution);
  }
}

Task<> SCCRunWorker::sendOwed(OfflineAccount account) {
  for (const auto send :
       {&SCCRunMessages::sendOutbox, &SCCRunMessages::sendSettlement, &SCCRunMessages::sendControl}) {
    for (const auto& id : with_.store.ids()) {
      const auto sent = co_await outcome((with_.messages.*send)(id, account));
      // The others would wait for nobody's answer too, and the runs for them.
      if (SCCRunFailure::isLostNetwork(sent.failure())) co_return;
    }
  }
}

/// The run is known as executing from the first step of its task to the last, so whoever cancels it can rely
/// on what follows a cancelled execution.
Task<> SCCRunWorker::executeRun(std::string id, OfflineAccount account, const Running<>& task) {
  if (!mayWork() || !with_.store.isRunnable(id)) co_return;
  with_.activity.execution = {id, task};
  co_await with_.executions.execute(id, account);
  // One that was asked for while the run stopped.
  co_await with_.skips.markQuerySkipped(id, account);
  with_.activity.execution.reset();
}

}  // namespace velmor
