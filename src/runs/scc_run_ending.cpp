/*
 * Turns the failure of an execution into a stopped record, then saves it, publishes its findings
 * and sends its messages. The failure is judged by the state the run is in at that moment.
 * Failures of the later steps are swallowed one by one, so that each step is tried even if the one
 * before it failed.
 */
#include "runs/scc_run_ending.h"

#include "core/end_of.h"
#include "runs/scc_run_failure.h"

namespace velmor {
namespace {

using Status = SCCRunRecord::Status;

/// What the service said when it refused.
Json replyIn(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const SCCControlFailure& refused) {
    return refused.response();
  } catch (...) {
    // Other failures carry no reply, so planning then ends with a null one.
    return nullptr;
  }
}

}  // namespace

Task<> SCCRunEnding::settleFailure(std::string id, std::exception_ptr failure, bool signingIn,
                                   OfflineAccount account) {
  // If the account is no longer the current one, the record stays as it is.
  if (!attempt([&] { with_.accounts.ensureCurrent(account); })) co_return;
  // A search that was skipped also ends the execution with a failure, which must not stop the
  // whole run.
  if (co_await with_.skips.markQuerySkipped(id, account)) co_return;
  SCCRunRecord* record = with_.store.find(id);
  // One that is complete merely couldn't be saved yet.
  if (record == nullptr || record->isPausedByPerson() || record->status() == Status::completed) co_return;

  const auto reduced = SCCRunFailure::of(failure, {.status = record->status(),
                                                   .signingIn = signingIn,
                                                   .connected = with_.network.connected(),
                                                   .hasSearch = record->currentQueryID().has_value(),
                                                   .carriedOut = record->carriedOut()});
  if (reduced.endsPlanning) record->endPlanning(replyIn(failure));
  record->stop(reduced.status, reduced.error, with_.clock.date());
  // A browser that can't be shown must not keep the run from being concluded.
  if (reduced.status == Status::needsConnection) attempt([&] { with_.browser.show(account, true); });
  co_await conclude(id, account);
}

Task<> SCCRunEnding::conclude(std::string id, OfflineAccount account) {
  const SCCRunRecord* record = with_.store.find(id);
  // Read before the first wait, so the record isn't used after it.
  const bool hasFindings = record != nullptr && record->carriedOut() > 0;
  co_await endOf(with_.store.persist(id, account));
  if (hasFindings) {
    co_await outcome(with_.findings.publishFindings(id, SCCRunFindings::Part::some, account));
  }
  // Without a network neither message is tried; the save and the findings have had their turn by
  // then.
  if (!with_.network.connected()) co_return;
  co_await outcome(with_.messages.sendOutbox(id, account));
  co_await outcome(with_.messages.sendControl(id, account));
}

}  // namespace velmor
