#include "runs/scc_run_findings.h"

#include <utility>

#include "core/desktop_failure.h"
#include "core/offline_error.h"
#include "core/worker.h"
#include "research/capture_record.h"
#include "research/consolidation.h"
#include "research/findings_warnings.h"
#include "research/record_fields.h"
#include "runs/scc_run_client.h"

namespace velmor {
namespace {

constexpr auto kUntitled = "SCC references";

std::size_t paragraphsIn(const Json& sources) {
  std::size_t count = 0;
  for (const Json& source : sources) {
    const auto paragraphs = source.find("paragraphs");
    if (paragraphs != source.end() && paragraphs->is_array()) count += paragraphs->size();
  }
  return count;
}

/// Whether saved findings are all that this question led to.
bool isComplete(const Json& findings, const std::optional<std::string>& question) {
  const auto queries = findings.find("queries");
  return optionalInteger(findings, "contract_version") == 2 &&
         optionalInteger(findings, "identity_version") == 1 && optionalFlag(findings, "partial") == false &&
         objectsAt(findings, "sources").is_array() && queries != findings.end() && queries->is_array() &&
         optionalText(findings, "query") == question;
}

/// The findings of a run, but for what only its record knows.
Json merged(const SCCRunRecord& record) {
  Json results = Json::array();
  for (const auto& result : record.results()) results.push_back(*result);
  return {{"contract_version", 2},
          {"identity_version", 1},
          {"sources", SCCRunPolicy::consolidate(results, record.plan())},
          {"queries", record.queries().is_array() ? record.queries() : Json::array()},
          {"warnings", SCCRunPolicy::warningsOn(results, record.carriedOut(), record.queries().size())}};
}

}  // namespace

Task<bool> SCCRunFindings::completeRun(std::string id, OfflineAccount account) {
  const auto status = current(id).status();
  const auto question = optionalText(current(id).heading(), "query");
  auto saved = co_await outcome(with_.captures.readCapture(captures::findingsOf(id), account));
  co_await stopIfCancelled();
  if (!saved.succeeded()) co_return false;

  const auto counts = co_await onWorker([findings = std::move(saved).value(), question] {
    std::optional<SCCRunRecord::Findings> complete;
    if (isComplete(findings, question)) {
      const auto queries = findings["queries"].size();
      complete = {paragraphsIn(findings["sources"]), findings["sources"].size(), queries, queries};
    }
    return complete;
  });
  if (!counts) co_return false;
  with_.accounts.ensureCurrent(account);
  current(id).publish(*counts, status == current(id).status(), with_.clock.date());
  co_await with_.store.persist(id, account);
  co_return true;
}

Task<> SCCRunFindings::publishFindings(std::string id, Part part, OfflineAccount account) {
  const SCCRunRecord* found = with_.store.find(id);
  if (found == nullptr || found->plan().is_null()) throw DesktopFailure::invalidInput();
  const SCCRunRecord record = *found;
  const auto status = record.status();

  if (part == Part::all) co_await showStage(id, status, "checking", account);
  Json findings = co_await onWorker([record] { return merged(record); });
  if (part == Part::all) co_await showStage(id, status, "saving", account);

  const Json& sources = findings["sources"];
  const SCCRunRecord::Findings counts{paragraphsIn(sources), sources.size(), record.carriedOut(),
                                      record.queries().size()};
  const bool isWhole = part == Part::all && counts.completedQueries == counts.totalQueries;
  // Nobody must take this for the answer that there is nothing.
  if (part == Part::all && !isWhole && sources.empty()) throw SCCControlFailure("searches_skipped");
  findings.update(current(id).heading());
  findings["partial"] = !isWhole;
  auto title = optionalText(findings, "query").value_or(kUntitled);
  co_await with_.captures.saveRunCapture({std::move(findings), std::move(title)}, id, account);

  with_.accounts.ensureCurrent(account);
  current(id).publish(counts, part == Part::all && status == current(id).status(), with_.clock.date());
  co_await with_.store.persist(id, account);
}

SCCRunRecord& SCCRunFindings::current(const std::string& id) {
  SCCRunRecord* record = with_.store.find(id);
  if (record == nullptr) throw OfflineError::accountChanged();
  return *record;
}

Task<> SCCRunFindings::showStage(std::string id, SCCRunRecord::Status status, std::string stage,
                                 OfflineAccount account) {
  // A run that was stopped meanwhile shows why.
  if (current(id).status() != status) co_return;
  current(id).showStage(stage);
  co_await with_.store.persist(id, account);
}

}  // namespace velmor
