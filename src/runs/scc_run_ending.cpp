#include "runs/scc_run_ending.h"

#include "core/end_of.h"
#include "core/identifiers.h"
#include "research/record_fields.h"
#include "runs/scc_run_failure.h"

namespace velmor {
namespace {

/// Keeps what the service says of a run for which it has no plan: that it has ended, and whether its charge
/// has still to come back.
void noteRefund(SCCRunRecord& record, const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const SCCControlFailure& refused) {
    // It sent a plan, which nobody could use, and takes the run for one that goes on.
    if (refused.response().is_null()) return;
    record.fields.erase("planningSent");
    const auto serverID = optionalText(refused.response(), "run_id");
    if (serverID && isUuid(*serverID)) record.run()["serverRunId"] = *serverID;
    const Json& billing = objectAt(refused.response(), "billing");
    if (optionalFlag(billing, "refunded") == false) record.fields["settlement"] = true;
  } catch (...) {
    return;  // Only the service itself knows of charges.
  }
}

}  // namespace

Task<> SCCRunEnding::settleFailure(std::string id, std::exception_ptr failure, bool signingIn,
                                   OfflineAccount account) {
  if (!attempt([&] { with_.accounts.ensureCurrent(account); })) co_return;
  if (co_await with_.skips.markQuerySkipped(id, account)) co_return;
  SCCRunRecord* record = with_.store.find(id);
  // One that is complete merely couldn't be saved yet.
  if (record == nullptr || record->is("manualPause") || record->status() == "completed") co_return;

  const auto reduced = SCCRunFailure::of(failure, {.status = record->status(),
                                                   .signingIn = signingIn,
                                                   .connected = with_.network.connected(),
                                                   .hasSearch = record->currentQueryID().has_value()});
  if (reduced.endsPlanning) noteRefund(*record, failure);
  reduced.applyTo(*record, with_.clock.date());
  if (reduced.wantsPerson()) attempt([&] { with_.browser.show(account, true); });
  co_await conclude(id, account);
}

Task<> SCCRunEnding::conclude(std::string id, OfflineAccount account) {
  const SCCRunRecord* record = with_.store.find(id);
  const bool hasFindings = record != nullptr && !record->runs.empty();
  co_await endOf(with_.store.persist(id, account));
  if (hasFindings) {
    co_await outcome(with_.findings.publishFindings(id, SCCRunFindings::Part::some, account));
  }
  if (!with_.network.connected()) co_return;
  co_await outcome(with_.messages.sendOutbox(id, account));
  co_await outcome(with_.messages.sendControl(id, account));
}

}  // namespace velmor
