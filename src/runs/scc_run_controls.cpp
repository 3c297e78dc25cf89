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

const SCCRunRecord::Error kPaused{"user_paused", "Paused. Resume to continue with the same search plan."};
const SCCRunRecord::Error kCancelled{"cancelled", "SCC search stopped. Completed paragraphs are kept."};

std::string runIDIn(const Json& options) { return DesktopPolicy::requiredString("runId", options, 36); }
std::string queryIDIn(const Json& options) { return DesktopPolicy::requiredString("queryId", options, 128); }

}  // namespace

Task<Json> SCCRunControls::pauseRun(Json options, OfflineAccount account) {
  const auto id = runIDIn(options), queryID = queryIDIn(options);
  if (options.size() != 2) throw DesktopFailure::invalidInput();
  co_await with_.store.ensureLoaded(account);

  SCCRunRecord* record = with_.store.find(id);
  if (record == nullptr || with_.state.suspended || !with_.state.isExecuting(id) ||
      record->status() != "running" || !record->canSkipSearch() || record->currentQueryID() != queryID ||
      optionalText(objectAt(record->run(), "parent"), "surface") != "ask_v2") {
    throw DesktopFailure::manual(kNotRunning);
  }
  record->fields["manualPause"] = true;
  record->fields.erase("executingQueryId");
  record->updateRun({"paused", kPaused, "paused"});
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
  const auto status = record.status();
  if (optionalFlag(options, "queuedOnly") == true) {
    const bool isRepeated = status == "cancelled" && record.is("queuedRemoval");
    if (with_.state.isExecuting(id) || (status != "queued" && !isRepeated)) {
      throw DesktopFailure::manual(kNotQueued);
    }
    if (isRepeated) {
      co_await with_.store.persist(id, account);
      co_return Json::object();
    }
    record.fields["queuedRemoval"] = true;
  }
  if (status == "completed") co_return Json::object();

  for (const auto* over : {"skipRequest", "manualPause", "executingQueryId"}) record.fields.erase(over);
  with_.state.resuming.erase(id);
  const bool hadEnded = record.hasEnded();
  record.stop("cancelled", kCancelled, std::nullopt, with_.clock.date());
  if (with_.state.isExecuting(id)) {
    with_.state.execution->task.cancel();
    with_.browser.cancel(true);
  }
  const auto saving = with_.store.persist(id, account);
  if (!hadEnded) spawnLasting([=, this]() -> Task<> { co_await concludeCancelled(id, account); });
  co_await saving;
  co_return Json::object();
}

/// A cancelled execution concludes its run itself, unless that had begun before.
Task<> SCCRunControls::concludeCancelled(std::string id, OfflineAccount account) {
  if (with_.state.isExecuting(id)) {
    const auto ending = with_.state.execution->task;
    co_await endOf(ending);
  }
  const SCCRunRecord* record = with_.store.find(id);
  if (record != nullptr && record->status() == "cancelled" && record->fields.contains("controlOutbox")) {
    co_await with_.ending.conclude(id, account);
  }
  with_.worker.startWorker(account);
}

}  // namespace velmor
