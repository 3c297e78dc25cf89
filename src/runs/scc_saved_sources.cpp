/*
 * Opens a source of saved findings in the research browser again or, with `savePDF`, saves its
 * judgement. `openSource` checks the options, `find` reads the source from the capture, and `show`
 * hands it to the browser. `activity.sourceOperation` holds the id of the operation under way and
 * keeps the worker from starting runs, so it has to be released after success and failure alike. A
 * source that is only to be opened waits in `pending_` while a run is executed, where a later one
 * replaces it, until the worker's pass ends.
 */
#include "runs/scc_saved_sources.h"

#include <algorithm>
#include <vector>

#include "core/desktop_failure.h"
#include "core/desktop_policy.h"
#include "core/identifiers.h"
#include "core/offline_error.h"
#include "research/capture_record.h"
#include "research/query_plan.h"
#include "research/record_fields.h"
#include "research/scc_judgment.h"

namespace velmor {
namespace {

/// Whether the source was identified well enough to find the same judgement again.
bool isIdentified(const Json& source) {
  return SCCJudgment::identifies(objectAt(source, "identity"), optionalText(source, "doi"),
                                 optionalText(source, "citation"));
}

// Another kind of PDF doesn't count, nor does an original without its asset: `openSource` then
// still asks the browser for it.
bool hasJudgment(const Json& source) {
  return optionalText(source, "pdfKind") == "original" && source.contains("pdfAsset");
}

// A missing option means no, but a value that is not a flag is refused.
bool wantsPDF(const Json& options) {
  if (!options.contains("savePDF")) return false;
  const auto wanted = optionalFlag(options, "savePDF");
  if (!wanted) throw DesktopFailure::invalidInput();
  return *wanted;
}

}  // namespace

SCCSavedSources::SCCSavedSources(const Collaborators& with)
    : with_(with), passEnded_(observe<SCCRunPassEnded>([this](const SCCRunPassEnded& event) {
        if (with_.activity.suspended) return;  // The run goes on first.
        // Taken out first, so that one wish is opened once. If a run is executing again when
        // `openSource` checks, that puts it back into `pending_`.
        const auto wish = std::exchange(pending_, std::nullopt);
        if (!wish) return;
        spawn([this, wish = *wish, account = event.account]() -> Task<> {
          const Json options = {{"runId", wish.runID}, {"sourceId", wish.sourceID}};
          const auto opened = co_await outcome(openSource(options, account));
          co_await stopIfCancelled();
          // Nobody waits for the answer any more, but the research browser has it.
          if (!opened.succeeded()) attempt([&] { with_.browser.show(account, true); });
        });
      })) {
  with_.store.onReset([this] {
    pending_.reset();
    with_.activity.sourceOperation.reset();
  });
}

Task<Json> SCCSavedSources::openSource(Json options, OfflineAccount account) {
  co_await with_.store.ensureLoaded(account);
  const Wish wish{DesktopPolicy::requiredString("runId", options, 36),
                  DesktopPolicy::requiredString("sourceId", options, 128), wantsPDF(options)};
  // Before the wish is put off, so a source that is unknown or not identified fails at once and
  // not after the run.
  Found found = co_await find(wish, account);
  if (!wish.savePDF && with_.activity.execution) {
    pending_ = wish;
    co_return {{"opened", false}};
  }
  // Tested before the check for a busy browser, because this answer needs none and can be given
  // during a run.
  if (wish.savePDF && hasJudgment(found.source)) co_return {{"opened", false}, {"saved", true}};
  if (with_.activity.execution || with_.activity.sourceOperation) {
    throw DesktopFailure::manual("SCC is busy. Try again when the current task finishes.");
  }

  // No await lies between the check above and this claim, so two calls can't both get the browser.
  const auto operation = newUuid();
  with_.activity.sourceOperation = operation;
  // A failure is held here until the operation is released; `value` throws it afterwards.
  auto reply = co_await outcome(show(wish, std::move(found), operation, account));
  finishSourceOperation(operation, account);
  co_return std::move(reply).value();
}

Task<SCCSavedSources::Found> SCCSavedSources::find(Wish wish, OfflineAccount account) {
  if (!with_.store.require(wish.runID).hasFindings()) throw OfflineError::notFound();
  // Findings can be large: they are released where they were read.
  const auto capture = SCCRunRecord::result(
      co_await with_.captures.readCapture({.kind = captures::kKind, .id = wish.runID}, account));
  const Json& sources = objectsAt(*capture, "sources");
  const auto source = std::ranges::find_if(
      sources, [&](const Json& each) { return optionalText(each, "id") == wish.sourceID; });
  if (source == sources.end()) throw OfflineError::notFound();
  if (!isIdentified(*source)) {
    throw DesktopFailure::manual(
        "This older SCC capture needs to be captured again before its original source can be opened. Its "
        "saved text is still available on this computer.");
  }
  // Asked for again, because a reference to a record holds only until the next await, and the
  // capture was read in between.
  const Json& plan = with_.store.require(wish.runID).plan();
  co_return {*source,
             SCCRunPolicy::reopenQueries(*source, objectsAt(*capture, "queries"), objectAt(plan, "shared")),
             objectAt(plan, "constraints")};
}

Task<Json> SCCSavedSources::show(Wish wish, Found found, std::string operation, OfflineAccount account) {
  const std::vector<Json> queries(found.queries.begin(), found.queries.end());
  const auto judgment = co_await with_.browser.openStoredSource(
      std::move(found.source), queries, std::move(found.constraints), account, wish.savePDF);
  with_.accounts.ensureCurrent(account);
  // A reset clears the id, and a newer call sets its own. Either way nobody wants this result, and
  // nothing is saved.
  if (with_.activity.sourceOperation != operation) throw DesktopFailure::cancelled();
  if (!wish.savePDF) co_return {{"opened", true}};
  if (!judgment) {
    throw DesktopFailure::manual(
        "The full judgement could not be verified on SCC. Your saved excerpts are unchanged.");
  }
  co_await with_.captures.saveJudgment(*judgment, wish.runID, account);
  co_return {{"opened", false}, {"saved", true}};
}

void SCCSavedSources::finishSourceOperation(const std::string& operation, const OfflineAccount& account) {
  // An id that was replaced belongs to a newer call, which still needs the browser.
  if (with_.activity.sourceOperation != operation) return;
  // Before `startWorker`, which does nothing while this is set. Runs queued in the meantime were
  // held back by it, so they are started from here.
  with_.activity.sourceOperation.reset();
  const auto isRunnable = [this](const std::string& id) { return with_.store.isRunnable(id); };
  if (std::ranges::any_of(with_.store.ids(), isRunnable)) with_.worker.startWorker(account);
}

}  // namespace velmor
