/*
 * Reduces the published summaries to one run to show and a number of queued ones, and hands both
 * to the browser. This happens afresh on each notification that a run has changed or a pass has
 * ended, so no count is carried over.
 */
#include "runs/scc_run_display.h"

#include "research/record_fields.h"
#include "runs/scc_run_worker.h"

namespace velmor {
namespace {

bool wantsAttention(const Json& summary) {
  const auto status = SCCRunRecord::statusIn(summary);
  return status == SCCRunRecord::Status::needsConnection || status == SCCRunRecord::Status::paused ||
         optionalFlag(objectAt(summary, "progress"), "canSkipSearch") == true;
}

}  // namespace

SCCRunDisplay::SCCRunDisplay(SCCRunStore& store, const SCCRunActivity& activity, SCCRunBrowser& browser)
    : store_(store),
      activity_(activity),
      browser_(browser),
      changes_(observe<SCCRunChanged>([this](const auto&) { updateBrowserStatus(); })),
      passes_(observe<SCCRunPassEnded>([this](const auto&) { updateBrowserStatus(); })) {}

Task<> SCCRunDisplay::refreshBrowserStatus(OfflineAccount account) {
  co_await store_.ensureLoaded(account);
  updateBrowserStatus();
}

void SCCRunDisplay::updateBrowserStatus() {
  if (!store_.account()) return;
  const Json* shown = nullptr;
  int queued = 0;
  for (const auto& [id, summary] : store_.publishedRuns()) {
    // The executing run is neither counted as queued nor compared here; it is dealt with after the
    // loop.
    if (activity_.isExecuting(id)) continue;
    if (SCCRunRecord::statusIn(summary) == SCCRunRecord::Status::queued) ++queued;
    if (wantsAttention(summary) &&
        (shown == nullptr || optionalText(*shown, "updatedAt") < optionalText(summary, "updatedAt"))) {
      shown = &summary;
    }
  }
  // Takes precedence over a run that wants attention, which stays shown if the executing one has
  // no published summary.
  if (activity_.execution) {
    const auto executing = store_.publishedRuns().find(activity_.execution->runID);
    if (executing != store_.publishedRuns().end()) shown = &executing->second;
  }
  browser_.updateRunStatus(shown == nullptr ? Json() : *shown, queued, *store_.account());
}

}  // namespace velmor
