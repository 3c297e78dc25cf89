#include "runs/scc_run_skips.h"

#include <algorithm>

#include "core/desktop_failure.h"
#include "core/end_of.h"
#include "core/offline_error.h"
#include "research/query_plan.h"
#include "research/record_fields.h"

namespace velmor {
namespace {

constexpr auto kNotNow = "This search cannot be skipped right now. Check its current progress and try again.";
constexpr auto kTookTooLong = "One search took too long and was skipped. Other searches continued.";
constexpr auto kSkipped = "One search was skipped. Results from completed searches were kept.";

bool isSkipped(const SCCRunRecord& record, const std::string& queryID) {
  return std::ranges::any_of(record.runs, [&](const SCCRunRecord::Query& result) {
    return optionalText(*result, "queryId") == queryID && optionalFlag(*result, "skipped") == true;
  });
}

std::optional<std::string> wishIn(const SCCRunRecord& record) {
  return optionalText(objectAt(record.fields, "skipRequest"), "queryId");
}

/// False for a wish that names another search than the next, which is dropped.
bool fulfil(SCCRunRecord& record) {
  const auto current = record.currentQueryID();
  const Json wish = objectAt(record.fields, "skipRequest");
  record.fields.erase("skipRequest");
  if (!current || optionalText(wish, "queryId") != current) return false;

  const bool tookTooLong = optionalText(wish, "reason") == "timeout";
  record.runs.push_back(SCCRunRecord::query({{"queryId", *current},
                                             {"identity_version", 1},
                                             {"skipped", true},
                                             {"matches", Json::array()},
                                             {"warnings", {tookTooLong ? kTookTooLong : kSkipped}}}));
  for (const auto* outdated : {"executingQueryId", "controlOutbox", "outbox"}) record.fields.erase(outdated);
  record.updateRun({.status = "queued"});
  record.run().erase("finishedAt");
  record.setProgress("queued", record.runs.size(), record.queries().size());
  return true;
}

}  // namespace

Task<Json> SCCRunSkips::skip(std::string id, std::string queryID, Reason reason, OfflineAccount account) {
  with_.accounts.ensureCurrent(account);
  SCCRunRecord* record = &with_.store.require(id);
  const Json& plan = objectAt(record->fields, "plan");
  if (plan.is_null()) throw OfflineError::notFound();
  SCCRunPolicy::validatedPlan(plan);
  if (record->currentQueryID() != queryID) co_return reply(id, isSkipped(*record, queryID), account);

  if (with_.state.suspended) throw DesktopFailure::manual(kNotNow);
  if (wishIn(*record) != queryID) {
    if (!record->canSkipSearch()) throw DesktopFailure::manual(kNotNow);
    record->fields["skipRequest"] = {{"queryId", queryID},
                                     {"reason", reason == Reason::timeout ? "timeout" : "user"}};
  }
  const auto saving = with_.store.persist(id, account);
  // A search that never ends must end on a full disk as well.
  if (reason == Reason::user) co_await saving;

  with_.accounts.ensureCurrent(account);
  record = &with_.store.require(id);
  const bool isWanted = wishIn(*record) == queryID && record->status() != "cancelled";
  if (!isWanted || record->currentQueryID() != queryID) {
    if (wishIn(*record) == queryID) {
      record->fields.erase("skipRequest");
      co_await with_.store.persist(id, account);
    }
    co_return reply(id, isSkipped(with_.store.require(id), queryID), account);
  }
  if (!with_.state.isExecuting(id)) {
    co_await markQuerySkipped(id, account);
  } else if (record->status() == "running") {
    // Whoever ends the execution fulfils the wish.
    with_.state.execution->task.cancel();
    with_.browser.restartForNextSearch(account);
  }
  co_return reply(id, true, account);
}

Task<bool> SCCRunSkips::markQuerySkipped(std::string id, OfflineAccount account) {
  SCCRunRecord* record = with_.store.find(id);
  if (record == nullptr || !record->fields.contains("skipRequest")) co_return false;
  if (with_.state.suspended || record->status() == "cancelled" || !fulfil(*record)) co_return false;
  co_await endOf(with_.store.persist(id, account));
  co_return true;
}

Json SCCRunSkips::reply(const std::string& id, bool skipped, const OfflineAccount& account) const {
  return {{"run", with_.store.runSummary(with_.store.require(id), account)}, {"skipped", skipped}};
}

}  // namespace velmor
