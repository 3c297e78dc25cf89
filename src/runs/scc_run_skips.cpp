#include "runs/scc_run_skips.h"

#include "core/desktop_failure.h"
#include "core/end_of.h"
#include "core/offline_error.h"
#include "research/query_plan.h"

namespace velmor {
namespace {

using Status = SCCRunRecord::Status;

constexpr auto kNotNow = "This search cannot be skipped right now. Check its current progress and try again.";

}  // namespace

Task<Json> SCCRunSkips::skip(std::string id, std::string queryID, Reason reason, OfflineAccount account) {
  with_.accounts.ensureCurrent(account);
  SCCRunRecord* record = &with_.store.require(id);
  if (record->plan().is_null()) throw OfflineError::notFound();
  SCCRunPolicy::validatedPlan(record->plan());
  if (record->currentQueryID() != queryID) co_return reply(id, record->hasSkipped(queryID), account);

  if (with_.activity.suspended) throw DesktopFailure::manual(kNotNow);
  if (record->skipWish() != queryID) {
    if (!record->canSkipSearch()) throw DesktopFailure::manual(kNotNow);
    record->askForSkip(reason);
  }
  const auto saving = with_.store.persist(id, account);
  // A search that never ends must end on a full disk as well.
  if (reason == Reason::user) co_await saving;

  with_.accounts.ensureCurrent(account);
  record = &with_.store.require(id);
  const bool isWanted = record->skipWish() == queryID && record->status() != Status::cancelled;
  if (!isWanted || record->currentQueryID() != queryID) {
    if (record->skipWish() == queryID) {
      record->dropSkipWish();
      co_await with_.store.persist(id, account);
    }
    co_return reply(id, with_.store.require(id).hasSkipped(queryID), account);
  }
  if (!with_.activity.isExecuting(id)) {
    co_await markQuerySkipped(id, account);
  } else if (record->status() == Status::running) {
    // Whoever ends the execution fulfils the wish.
    with_.activity.execution->task.cancel();
    with_.browser.restartForNextSearch(account);
  }
  co_return reply(id, true, account);
}

Task<bool> SCCRunSkips::markQuerySkipped(std::string id, OfflineAccount account) {
  SCCRunRecord* record = with_.store.find(id);
  if (record == nullptr || !record->skipWish() || with_.activity.suspended ||
      record->status() == Status::cancelled || !record->fulfilSkipWish()) {
    co_return false;
  }
  co_await endOf(with_.store.persist(id, account));
  co_return true;
}

Json SCCRunSkips::reply(const std::string& id, bool skipped, const OfflineAccount& account) const {
  return {{"run", with_.store.runSummary(with_.store.require(id), account)}, {"skipped", skipped}};
}

}  // namespace velmor
