#include "runs/scc_run_execution.h"

#include <utility>

#include "core/desktop_failure.h"
#include "core/end_of.h"
#include "core/identifiers.h"
#include "research/record_fields.h"
#include "runs/scc_run_failure.h"

namespace velmor {
namespace {

constexpr std::chrono::minutes kLongestUnknown{10};

/// So fails a search on a page that asks for a login, but also on one that has changed, and on a site that
/// can't be reached: signing in tells them apart.
bool maySignInAgain(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const DesktopFailure& refused) {
    return refused.kind() == DesktopFailure::Kind::manual || refused.kind() == DesktopFailure::Kind::timeout;
  } catch (...) {
    return false;
  }
}

/// Whether the run waits, to ask again.
bool mayPass(const std::exception_ptr& failure) {
  using enum SCCRunRecord::Status;
  return failure && SCCRunFailure::of(failure, {.status = planning}).status == paused;
}

}  // namespace

Task<> SCCRunExecution::execute(std::string id, OfflineAccount account) {
  Work work{.id = id, .holder = {account, newUuid()}};
  with_.activity.signingIn = false;
  const auto end = co_await outcome(carryOut(work));
  with_.browser.releaseRun(*work.holder.id);
  if (end.succeeded()) co_return;
  // In a cancelled task every wait would throw.
  co_await endOf(spawnLasting([this, id, account, failure = end.failure()]() -> Task<> {
    co_await with_.ending.settleFailure(id, failure, with_.activity.signingIn, account);
  }));
}

Task<> SCCRunExecution::carryOut(Work& work) {
  const auto& account = work.holder.account;
  co_await stopIfCancelled();
  with_.accounts.ensureCurrent(account);
  if (with_.store.require(work.id).plan().is_null()) co_await plan(work);
  co_await take(work, &SCCRunRecord::beginSearching);
  if (co_await with_.skips.markQuerySkipped(work.id, account)) co_return;

  const SCCRunRecord& record = with_.store.require(work.id);
  const bool hadEnded = record.results().size() == record.queries().size();
  if (!hadEnded) co_await searchAll(work);
  if (!hadEnded || !co_await with_.findings.completeRun(work.id, account)) {
    co_await with_.findings.publishFindings(work.id, SCCRunFindings::Part::all, account);
  }
  // The worker sends it again.
  co_await outcome(with_.messages.sendOutbox(work.id, account));
}

Task<> SCCRunExecution::take(Work& work, void (SCCRunRecord::*step)()) {
  co_await stopIfCancelled();
  (with_.store.require(work.id).*step)();
  co_await with_.store.persist(work.id, work.holder.account);
}

Task<> SCCRunExecution::plan(Work& work) {
  // Taken out, because an attempt that ends before it asks begins that anew.
  std::optional<Clock::Instant> unknownSince;
  if (const auto last = with_.activity.unknownSince.extract(work.id)) unknownSince = last.mapped();
  co_await take(work, &SCCRunRecord::beginPlanning);
  co_await prepareBrowser(work);
  co_await take(work, &SCCRunRecord::askForPlan);

  Json body = with_.store.require(work.id).planningBody();
  const auto asked =
      co_await outcome(with_.client.controlRequest("POST", "runs", std::move(body), work.holder.account));
  if (mayPass(asked.failure())) co_await ensureMayBeKnown(work, unknownSince);
  const Json& reply = asked.value();
  const auto serverID = optionalText(reply, "run_id");
  if (!serverID || !isUuid(*serverID)) throw DesktopFailure::invalidInput();
  if (const auto code = optionalText(reply, "error_code")) throw SCCControlFailure(*code, reply);
  const Json& found = objectAt(reply, "plan");
  if (found.is_null()) throw SCCControlFailure("planning_pending", reply);

  SCCRunRecord& record = with_.store.require(work.id);
  if (!attempt([&] { record.takePlan(*serverID, found); })) {
    throw SCCControlFailure("invalid_plan");
  }
  co_await with_.store.persist(work.id, work.holder.account);
}

/// A question that the service fails to take in, time and again, has no plan and has cost nothing.
Task<> SCCRunExecution::ensureMayBeKnown(Work& work, std::optional<Clock::Instant> since) {
  const auto known = co_await outcome(with_.messages.lookUp(work.id, work.holder.account));
  co_await stopIfCancelled();
  if (!known.succeeded() || !known.value().is_null()) co_return;
  const auto now = with_.clock.now();
  const auto first = since.value_or(now);
  if (now - first >= kLongestUnknown) throw SCCControlFailure("planning_failed");
  with_.activity.unknownSince[work.id] = first;
}

Task<> SCCRunExecution::prepareBrowser(Work& work) {
  with_.activity.signingIn = true;
  co_await with_.browser.prepareRun(work.holder);
  with_.activity.signingIn = false;
  work.isPrepared = true;
}

Task<> SCCRunExecution::searchAll(Work& work) {
  if (!work.isPrepared) co_await prepareBrowser(work);
  while (true) {
    co_await stopIfCancelled();
    with_.accounts.ensureCurrent(work.holder.account);
    if (!with_.store.require(work.id).currentQueryID()) co_return;
    co_await take(work, &SCCRunRecord::beginSearch);
    co_await search(work);
  }
}

/// The site lets an account have one session, so signing in elsewhere ends the run's: then it signs in again,
/// or waits for the person to do so.
Task<> SCCRunExecution::search(Work& work) {
  const auto searched = co_await outcome(with_.searches.search(work.id, work.holder));
  if (searched.succeeded()) co_return;
  if (!maySignInAgain(searched.failure())) std::rethrow_exception(searched.failure());
  // The page that is open need not know yet that the session is over.
  with_.browser.restartForNextSearch(work.holder.account);
  co_await prepareBrowser(work);
  co_await with_.searches.search(work.id, work.holder);
}

}  // namespace velmor
