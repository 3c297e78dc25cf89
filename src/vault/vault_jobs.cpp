#include <algorithm>

#include "core/identifiers.h"
#include "core/notifications.h"
#include "core/text.h"
#include "vault/offline_vault.h"
#include "vault/references.h"

namespace velmor {
namespace {

constexpr std::size_t kLongestReference = 2048;
constexpr std::size_t kFinishedJobsKept = 100;

using State = OfflineJob::State;

bool isFinished(const OfflineJob& job) {
  return job.state == State::complete || job.state == State::cancelled || job.state == State::failed;
}

bool wantsAllOrders(const ContentResource& resource) {
  return resource.kind == "courtMatter" && resource.orderCoverage != "latest5";
}

void join(OfflineJob& job, const ContentResource& resource, const std::string& reference, bool cached) {
  job.references = referencesOf(job);
  if (!reference.empty()) job.references->insert(reference);
  job.cached = job.cached && cached;
  if (wantsAllOrders(resource)) job.resource.orderCoverage = "all";
}

}  // namespace

OfflineJob OfflineVault::enqueueJob(const ContentResource& resource, const std::string& reference,
                                    bool cached, const OfflineAccount& account) {
  openFor(account);
  resource.validate();
  if (!cached && (reference.empty() || characterCount(reference) > kLongestReference)) {
    throw OfflineError::invalidManifest("saved reference");
  }
  OfflineIndex before = index_;
  const std::string key = resource.storageKey();
  const auto running = std::ranges::find_if(index_.jobs, [&](const auto& entry) {
    return isActive(entry.second) && entry.second.resource.storageKey() == key;
  });
  if (running != index_.jobs.end()) {
    join(running->second, resource, reference, cached);
    saveOrRestore(std::move(before));
    return running->second;
  }

  OfflineJob job{.id = newUuid(),
                 .resource = resource,
                 .reference = reference,
                 .cached = cached,
                 .updatedAt = clock_.date()};
  const auto saved = index_.resources.find(key);
  if (resource.kind == "courtMatter" && saved != index_.resources.end() &&
      !std::ranges::all_of(saved->second.references, isSubscription)) {
    job.resource.orderCoverage = "all";
  }
  index_.jobs[job.id] = job;
  pruneFinishedJobs();
  saveOrRestore(std::move(before));
  return job;
}

void OfflineVault::pruneFinishedJobs() {
  std::vector<const OfflineJob*> finished;
  for (const auto& [id, job] : index_.jobs) {
    if (isFinished(job)) finished.push_back(&job);
  }
  std::ranges::sort(finished, std::greater(), &OfflineJob::updatedAt);
  for (std::size_t i = kFinishedJobsKept; i < finished.size(); ++i) {
    index_.jobs.erase(std::string(finished[i]->id));
  }
}

std::map<std::string, OfflineJob>::iterator OfflineVault::requireJob(const std::string& id) {
  const auto job = index_.jobs.find(id);
  if (job == index_.jobs.end()) throw OfflineError::notFound();
  return job;
}

OfflineJob OfflineVault::job(const std::string& id, const OfflineAccount& account) {
  openFor(account);
  return requireJob(id)->second;
}

OfflineJob OfflineVault::updateJob(const std::string& id, const JobUpdate& update,
                                   const OfflineAccount& account) {
  openFor(account);
  OfflineJob& job = requireJob(id)->second;
  const bool onlyProgress = update.state.value_or(job.state) == job.state && update.error == job.error;
  job.state = update.state.value_or(job.state);
  if (update.manifest) {
    job.totalAssets = static_cast<std::int64_t>(update.manifest->assets.size());
    job.totalBytes = update.manifest->totalBytes();
  }
  job.completedAssets = update.completedAssets.value_or(job.completedAssets);
  job.completedBytes = update.completedBytes.value_or(job.completedBytes);
  // A reason that nobody can read must not stand in the way of every later save.
  job.error = update.error && isUtf8(*update.error) ? update.error : std::nullopt;
  job.updatedAt = clock_.date();
  if (!onlyProgress) saveIndex();
  notify(OfflineJobChanged{encodeJSONObject(job)});
  return job;
}

void OfflineVault::recordProgress(const std::string& id, std::int64_t completedAssets,
                                  std::int64_t receivedBytes, const OfflineAccount& account) {
  openFor(account);
  const auto job = index_.jobs.find(id);
  if (job == index_.jobs.end() || job->second.state != State::downloading ||
      job->second.completedAssets != completedAssets) {
    return;
  }
  updateJob(id, {.completedBytes = std::min(receivedBytes, job->second.totalBytes)}, account);
}

}  // namespace velmor
