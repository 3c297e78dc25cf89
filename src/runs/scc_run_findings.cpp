#include "runs/scc_run_findings.h"

#include <set>
#include <utility>

#include "core/dates.h"
#include "core/desktop_failure.h"
#include "core/offline_error.h"
#include "core/worker.h"
#include "research/capture_record.h"
#include "research/consolidation.h"
#include "research/record_fields.h"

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
  std::set<std::string> warnings;
  for (const auto& result : record.runs) {
    results.push_back(*result);
    for (const Json& warning : textsAt(*result, "warnings")) warnings.insert(warning);
  }
  return {{"contract_version", 2},
          {"identity_version", 1},
          {"sources", SCCRunPolicy::consolidate(results, record.fields.at("plan"))},
          {"queries", record.queries().is_array() ? record.queries() : Json::array()},
          {"warnings", warnings}};
}

}  // namespace

/// What findings come to.
struct SCCRunFindings::Counts {
  std::size_t paragraphs, sources, completedQueries, totalQueries;
};

Task<bool> SCCRunFindings::completeRun(std::string id, OfflineAccount account) {
  const auto status = current(id).status();
  const auto question = optionalText(current(id).run(), "query");
  auto saved = co_await outcome(with_.captures.readCapture(captures::findingsOf(id), account));
  co_await stopIfCancelled();
  if (!saved.succeeded()) co_return false;

  const auto counts = co_await onWorker([findings = std::move(saved).value(), question] {
    std::optional<Counts> complete;
    if (isComplete(findings, question)) {
      const auto queries = findings["queries"].size();
      complete = Counts{paragraphsIn(findings["sources"]), findings["sources"].size(), queries, queries};
    }
    return complete;
  });
  if (!counts) co_return false;
  with_.accounts.ensureCurrent(account);
  finish(current(id), id, status == current(id).status(), *counts);
  co_await with_.store.persist(id, account);
  co_return true;
}

Task<> SCCRunFindings::publishFindings(std::string id, Part part, OfflineAccount account) {
  const SCCRunRecord* found = with_.store.find(id);
  if (found == nullptr || objectAt(found->fields, "plan").is_null() || !found->run().contains("query") ||
      !found->run().contains("mode")) {
    throw DesktopFailure::invalidInput();
  }
  const SCCRunRecord record = *found;
  const auto status = record.status();

  if (part == Part::all) co_await showStage(id, status, "checking", account);
  Json findings = co_await onWorker([record] { return merged(record); });
  if (part == Part::all) co_await showStage(id, status, "saving", account);

  findings["runId"] = id;
  findings["partial"] = part == Part::some;
  for (const auto* key : {"query", "mode", "findingsVersion"}) {
    if (record.run().contains(key)) findings[key] = record.run()[key];
  }
  if (const Json& parent = objectAt(current(id).run(), "parent"); parent.is_object()) {
    findings["parent"] = parent;
  }
  const Json& sources = findings["sources"];
  const Counts counts{paragraphsIn(sources), sources.size(), record.runs.size(), record.queries().size()};
  auto title = optionalText(findings, "query").value_or(kUntitled);
  co_await with_.captures.saveRunCapture({std::move(findings), std::move(title)}, id, account);

  with_.accounts.ensureCurrent(account);
  finish(current(id), id, part == Part::all && status == current(id).status(), counts);
  co_await with_.store.persist(id, account);
}

SCCRunRecord& SCCRunFindings::current(const std::string& id) {
  SCCRunRecord* record = with_.store.find(id);
  if (record == nullptr) throw OfflineError::accountChanged();
  return *record;
}

Task<> SCCRunFindings::showStage(std::string id, std::string status, std::string stage,
                                 OfflineAccount account) {
  // A run that was stopped meanwhile shows why.
  if (current(id).status() != status) co_return;
  current(id).updateRun({.stage = stage});
  co_await with_.store.persist(id, account);
}

void SCCRunFindings::finish(SCCRunRecord& record, const std::string& id, bool completes,
                            const Counts& counts) {
  if (completes) record.run()["status"] = "completed";
  Json& run = record.run();
  run["capture"] = {{"kind", captures::kKind}, {"id", id}, {"surface", captures::kFindingsSurface}};
  run["resultCount"] = counts.paragraphs;
  run["sourceCount"] = counts.sources;
  // One that was resumed meanwhile reports when it ends.
  if (record.goesOn()) return;

  run["finishedAt"] = isoText(with_.clock.date());
  run["syncStatus"] = "pending";
  record.setProgress("saved", counts.completedQueries, counts.totalQueries);
  record.fields.erase("controlOutbox");
  record.fields["outbox"] = {{"contract_version", 2},
                             {"paragraph_count", counts.paragraphs},
                             {"source_count", counts.sources},
                             {"completed_queries", counts.completedQueries},
                             {"total_queries", counts.totalQueries},
                             {"partial", record.status() != "completed"}};
}

}  // namespace velmor
