#include "runs/scc_run_pruning.h"

#include <algorithm>
#include <map>
#include <utility>

#include "research/capture_record.h"
#include "runs/scc_run_worker.h"

namespace velmor {
namespace {

constexpr std::size_t kKept = 100;

/// The person filed the findings in a case, or saved a judgement with them.
bool isKept(const SavedResource& findings) {
  if (const auto& counts = findings.manifest.resource.requiredArtifactCounts) {
    const auto pdfs = counts->find(captures::kPdfRole);
    if (pdfs != counts->end() && pdfs->second > 0) return true;
  }
  return std::ranges::any_of(findings.references, [](const auto& who) { return who.starts_with("case:"); });
}

/// Whether each saved resource is kept, by its storage key. With thousands of them this takes a while.
std::map<std::string, bool> keptIn(OfflineVault& vault) {
  std::map<std::string, bool> kept;
  for (const SavedResource& saved : vault.list()) {
    kept.emplace(saved.manifest.resource.storageKey(), isKept(saved));
  }
  return kept;
}

}  // namespace

SCCRunPruning::SCCRunPruning(SCCRunStore& store, Isolated<OfflineVault>& vault)
    : store_(store), vault_(vault), passes_(observe<SCCRunPassEnded>([this](const SCCRunPassEnded& pass) {
        if (pruning_.runs()) return;
        pruning_ = spawn([this, account = pass.account]() -> Task<> { co_await pruneFinishedRuns(account); });
      })) {}

std::vector<std::string> SCCRunPruning::oldRuns() {
  std::vector<std::pair<std::string, std::string>> finished;
  for (const auto& id : store_.ids()) {
    const SCCRunRecord& record = store_.require(id);
    if (record.hasEnded()) finished.emplace_back(record.finishedAt(), id);
  }
  std::ranges::sort(finished, std::greater());
  std::vector<std::string> old;
  for (std::size_t i = kKept; i < finished.size(); ++i) old.push_back(finished[i].second);
  return old;
}

/// To be asked right before every step: the person can resume a run at any time.
bool SCCRunPruning::mayRemove(const std::string& id) {
  const SCCRunRecord* record = store_.find(id);
  return record != nullptr && record->hasEnded() && !record->owesService();
}

Task<> SCCRunPruning::pruneFinishedRuns(OfflineAccount account) {
  if (oldRuns().empty()) co_return;
  const auto kept = co_await vault_.run(&keptIn);
  for (const auto& id : oldRuns()) {
    const auto findings = kept.find(captures::findingsOf(id).storageKey());
    const bool hasFindings = findings != kept.end();
    if (hasFindings && findings->second) continue;
    co_await remove(id, hasFindings, account);
  }
}

Task<> SCCRunPruning::remove(std::string id, bool hasFindings, OfflineAccount account) {
  const auto release = [&](ContentResource resource) -> Task<> {
    co_await vault_.run(
        [=](OfflineVault& vault) { return vault.removeReference(captures::kReference, resource, account); });
  };
  if (hasFindings && mayRemove(id)) co_await release(captures::findingsOf(id));
  if (mayRemove(id)) co_await release(SCCRunStore::checkpointOf(id));
  if (mayRemove(id)) store_.forget(id);
}

}  // namespace velmor
