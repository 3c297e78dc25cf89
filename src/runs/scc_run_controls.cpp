/*
 * Handles a person's wish to pause, skip or stop a run. Commands load the store first, then work
 * on the record and the shared run state. A pause or cancel marks the record before it cancels the
 * executing task, so that whatever handles the end of that task finds the person's decision
 * already there.
 */
#include "runs/scc_run_controls.h"

#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "core/end_of.h"
#include "research/record_fields.h"

namespace velmor {
namespace {

constexpr auto kNotRunning = "This search is no longer running. Check its progress before pausing.";
constexpr auto kNotQueued =
    "This SCC research is no longer queued. Review its current progress before stopping it.";

std::string runIDIn(const Json& options) { return DesktopPolicy::requiredString("runId", options, 36); }
std::string queryIDIn(const Json& options) { return DesktopPolicy::requiredString("queryId", options, 128); }

}  // namespace

Task<Json> SCCRunControls::pauseRun(Json options, OfflineAccount account) {
  const auto id = runIDIn(options), queryID = queryIDIn(options);
  // Both ids are required, so a size of two means that no other option came along.
  if (options.size() != 2) throw DesktopFailure::invalidInput();
  co_await with_.store.ensureLoaded(account);

  SCCRunRecord* record = with_.store.find(id);
  if (record == nullptr || with_.state.suspended || !with_.state.isExecuting(id) ||
      !record->canPause(queryID)) {
    throw DesktopFailure::manual(kNotRunning);
  }
  // Must come before the task is cancelled: `SCCRunEnding::settleFailure` leaves a run alone once
  // its record says that a person paused it.
  record->pauseByPerson();
  with_.state.execution->task.cancel();
  with_.browser.cancel(false);
  co_await with_.store.persist(id, account);
  co_return Json::object();
}

Task<Json> SCCRunControls::skipSearch(Json options, OfflineAccount account) {
  co_await with_.store.ensureLoaded(account);
  const auto id = runIDIn(options), queryID = queryIDIn(options);
  auto reply = co_await with_.skips.skip(id, queryID, SCCRunSkips::Reason::user, account);
  with_.worker.startWorker(account);
  co_return reply;
}

Task<Json> SCCRunControls::cancel(Json options, OfflineAccount account) {
  co_await with_.store.ensureLoaded(account);
  const auto id = runIDIn(options);
  SCCRunRecord& record = with_.store.require(id);
  const bool queuedOnly = optionalFlag(options, "queuedOnly") == true;
  if (queuedOnly) {
    const bool isQueued = record.status() == SCCRunRecord::Status::queued;
    // A withdrawn run passes, so asking twice succeeds: the second request only saves the record
    // again and doesn't conclude the run anew.
    if (with_.state.isExecuting(id) || (!isQueued && !record.isWithdrawn())) {
      throw DesktopFailure::manual(kNotQueued);
    }
    if (record.isWithdrawn()) {
      co_await with_.store.persist(id, account);
      co_return Json::object();
    }
  }
  if (record.status() == SCCRunRecord::Status::completed) co_return Json::object();

  with_.state.resuming.erase(id);
  // Read before the record changes, because a run that had already ended isn't to be concluded
  // again.
  const bool hadEnded = record.hasEnded();
  queuedOnly ? record.withdraw(with_.clock.date()) : record.cancel(with_.clock.date());
  if (with_.state.isExecuting(id)) {
    with_.state.execution->task.cancel();
    with_.browser.cancel(true);
  }
  const auto saving = with_.store.persist(id, account);
  // The reply waits for the save only. Concluding may have to wait for the execution to end, so it
  // goes on in a task of its own.
  if (!hadEnded) spawnLasting([=, this]() -> Task<> { co_await concludeCancelled(id, account); });
  co_await saving;
  co_return Json::object();
}

/// A cancelled execution concludes its run itself, unless that had begun before.
Task<> SCCRunControls::concludeCancelled(std::string id, OfflineAccount account) {
  if (with_.state.isExecuting(id)) {
    // A copy, because the shared state may hold another execution, or none, by the time this one
    // has ended.
    const auto ending = with_.state.execution->task;
    co_await endOf(ending);
  }
  // Looked up after the wait, during which the run may have changed. With no control message owed,
  // there is nothing left to conclude.
  const SCCRunRecord* record = with_.store.find(id);
  if (record != nullptr && record->status() == SCCRunRecord::Status::cancelled &&
      !record->owed(SCCRunRecord::Message::control).is_null()) {
    co_await with_.ending.conclude(id, account);
  }
  // Reached whether or not there was something to conclude, so that the worker can go on to other
  // runs.
  with_.worker.startWorker(account);
}

}  // namespace velmor
