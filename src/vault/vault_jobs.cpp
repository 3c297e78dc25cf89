/*
 * Keeps the queue of downloads in the index. Requests for a resource that already has an
 * unfinished job are merged into it, and a batch of requests is saved as a whole, with a copy of
 * the index at hand to go back to. State changes go through `change` and are announced, but are
 * written at once only if a restart would otherwise treat the job differently. `keepJobs` and
 * `saveKept` let a caller ask for the remaining changes to be written later.
 */
#include <algorithm>
#include <ranges>

#include "core/identifiers.h"
#include "core/notifications.h"
#include "core/text.h"
#include "vault/offline_vault.h"
#include "vault/references.h"

namespace velmor {
namespace {

// Counted in characters, not bytes: a reference of 2048 characters passes and one of 2049 is
// refused.
constexpr std::size_t kLongestReference = 2048;
constexpr std::size_t kFinishedJobsKept = 100;
/// Jobs start in the order of their dates, so those of one step differ.
constexpr std::chrono::microseconds kStep{1};

using State = OfflineJob::State;

// Any coverage other than "latest5" counts as a wish for all orders, also one that was never set.
bool wantsAllOrders(const ContentResource& resource) {
  return resource.kind == "courtMatter" && resource.orderCoverage != "latest5";
}

void validate(const OfflineVault::DownloadRequest& request) {
  request.resource.validate();
  const std::string& reference = request.reference;
  // A request for the cache may come without a reference, because it keeps the resource for nobody
  // in particular.
  if (!request.cached && (reference.empty() || characterCount(reference) > kLongestReference)) {
    throw OfflineError::invalidManifest("saved reference");
  }
}

/// Also after a restart, whichever of these states is on disk.
bool goesOnByItself(const OfflineJob& job) { return isActive(job) || isApart(job); }

// Joining can only widen a job. One request that is not for the cache turns `cached` off, and
// later ones for the cache cannot turn it on again. In the same way "all" is not narrowed by a
// later "latest5".
void join(OfflineJob& job, const OfflineVault::DownloadRequest& request) {
  // The optional set is filled from `referencesOf` first, so the insertion below adds to those who
  // already asked.
  job.references = referencesOf(job);
  if (!request.reference.empty()) job.references->insert(request.reference);
  job.cached = job.cached && request.cached;
  if (wantsAllOrders(request.resource)) job.resource.orderCoverage = "all";
}

/// The jobs that a request can join, by storage key.
std::map<std::string, OfflineJob*> unfinishedIn(OfflineIndex& index) {
  std::map<std::string, OfflineJob*> jobs;
  for (auto& [id, job] : index.jobs) {
    if (isFinished(job)) continue;
    // A new key starts with a null pointer, so the first job found is taken. If an inactive and an
    // active job share a key, the active one wins, whichever of them comes first in the map.
    OfflineJob*& known = jobs[job.resource.storageKey()];
    if (!known || isActive(job)) known = &job;
  }
  return jobs;
}

}  // namespace

// A field that the update leaves out keeps its value, except for the error: without a new one the
// old reason is cleared.
void OfflineVault::change(OfflineJob& job, const JobUpdate& update, Clock::Date date) {
  job.state = update.state.value_or(job.state);
  job.completedAssets = update.completedAssets.value_or(job.completedAssets);
  job.completedBytes = update.completedBytes.value_or(job.completedBytes);
  // A reason that nobody can read must not stand in the way of every later save.
  job.error = update.error && isUtf8(*update.error) ? update.error : std::nullopt;
  job.updatedAt = date;
}

void OfflineVault::announce(const OfflineJob& job) { notify(OfflineJobChanged{encodeJSONObject(job)}); }

void OfflineVault::announce(const std::vector<std::string>& jobIds) const {
  for (const auto& id : jobIds) {
    const auto job = index_.jobs.find(id);
    // A job can be gone by the time it is announced, and its id is then passed over.
    if (job != index_.jobs.end()) announce(job->second);
  }
}

std::vector<OfflineJob> OfflineVault::enqueueJobs(const std::vector<DownloadRequest>& requests,
                                                  const OfflineAccount& account, AskedBy who) {
  openFor(account);
  // The whole batch is checked before the index is touched, so one bad request refuses all of them
  // without a trace.
  std::ranges::for_each(requests, validate);
  OfflineIndex before = index_;
  auto unfinished = unfinishedIn(index_);
  // These pointers survive later insertions, since map nodes do not move. Pruning erases finished
  // jobs only, and the ones gathered here are to be worked on.
  std::vector<const OfflineJob*> jobs, startedOver;
  Clock::Date date = clock_.date();
  for (const DownloadRequest& request : requests) {
    // This refers to the slot in the map, so a job added below is found by the next request of the
    // batch. Two requests for one new resource give one job, which appears twice in the result.
    OfflineJob*& job = unfinished[request.resource.storageKey()];
    if (!job) {
      job = &addJob(request, date);
    } else {
      join(*job, request);
      // Only a person's request starts a job that was set apart again. Others just add their
      // reference to it.
      if (isApart(*job) && who == AskedBy::person) {
        change(*job, JobUpdate::startOver(), date);
        startedOver.push_back(job);
      }
    }
    date += kStep;
    jobs.push_back(job);
  }
  pruneFinishedJobs();
  saveOrRestore(std::move(before));
  // Announced after the save, so listeners do not hear of a restart that was taken back.
  for (const OfflineJob* job : startedOver) announce(*job);
  const auto values = jobs | std::views::transform([](const OfflineJob* job) { return *job; });
  return {values.begin(), values.end()};
}

OfflineJob OfflineVault::enqueueJob(const ContentResource& resource, const std::string& reference,
                                    bool cached, const OfflineAccount& account) {
  return enqueueJobs({{resource, reference, cached}}, account).front();
}

OfflineJob& OfflineVault::addJob(const DownloadRequest& request, Clock::Date date) {
  OfflineJob job{.id = newUuid(),
                 .resource = request.resource,
                 .reference = request.reference,
                 .cached = request.cached,
                 .updatedAt = date};
  // A court matter that a person keeps is fetched with all its orders, even if this request asks
  // for "latest5".
  if (job.resource.kind == "courtMatter" && isKeptByPerson(index_, job.resource)) {
    job.resource.orderCoverage = "all";
  }
  return index_.jobs.emplace(job.id, job).first->second;
}

// Keeps the 100 finished jobs changed last, and beyond them those whose outcome a person still
// waits for. With 103 finished jobs, positions 100 to 102 are the ones that can go.
void OfflineVault::pruneFinishedJobs() {
  std::vector<const OfflineJob*> finished;
  for (const auto& [id, job] : index_.jobs) {
    if (isFinished(job)) finished.push_back(&job);
  }
  std::ranges::sort(finished, std::greater(), &OfflineJob::updatedAt);
  std::set<std::pair<std::string, std::string>> known;  // Resources, and who asked for them.
  // The walk starts at the newest job although the first 100 stay, because `known` must learn
  // which resources and references they already answer for.
  for (std::size_t i = 0; i < finished.size(); ++i) {
    const OfflineJob& job = *finished[i];
    bool isLatest = false;
    for (const auto& reference : referencesOf(job)) {
      // Recorded for subscriptions too, but only a reference of another sort can make the job the
      // latest. A newer job with the same resource and reference takes that place from an older
      // one.
      const bool isNew = known.emplace(job.resource.storageKey(), reference).second;
      isLatest = isLatest || (isNew && !isSubscription(reference));
    }
    const bool isAwaited = isLatest && isOwed(job) && !isCapture(job);
    // The id is copied because the original lies in the node that is being erased.
    if (i >= kFinishedJobsKept && !isAwaited) index_.jobs.erase(std::string(job.id));
  }
}

OfflineJob& OfflineVault::requireJob(const std::string& id) {
  const auto job = index_.jobs.find(id);
  if (job == index_.jobs.end()) throw OfflineError::notFound();
  return job->second;
}

OfflineJob OfflineVault::job(const std::string& id, const OfflineAccount& account) {
  openFor(account);
  return requireJob(id);
}

// Gives the live map, not a copy, so its contents change with later calls on the vault.
const std::map<std::string, OfflineJob>& OfflineVault::jobs(const OfflineAccount& account) {
  openFor(account);
  return index_.jobs;
}

OfflineJob OfflineVault::updateJob(const std::string& id, const JobUpdate& update,
                                   const OfflineAccount& account) {
  updateJobs({id}, update, account);
  return requireJob(id);
}

// Only marks the jobs as worth saving. The write happens in `saveKept`, or not at all if nothing
// was marked.
void OfflineVault::keepJobs(const OfflineAccount& account) {
  openFor(account);
  hasUnsavedJobs_ = true;
}

void OfflineVault::saveKept(const OfflineAccount& account) {
  openFor(account);
  if (hasUnsavedJobs_) saveIndex();
}

OfflineJob OfflineVault::retryJob(const std::string& id, const OfflineAccount& account) {
  openFor(account);
  OfflineJob& job = requireJob(id);
  // `savedFrom` takes the references of a resource from its job. Without one here, a finished
  // download could end up neither cached nor kept by anyone, so the retry counts as a person's
  // wish.
  if (!job.cached && referencesOf(job).empty()) job.references = {kByPerson};
  return updateJob(id, JobUpdate::startOver(), account);
}

void OfflineVault::updateJobs(const std::vector<std::string>& ids, const JobUpdate& update,
                              const OfflineAccount& account) {
  openFor(account);
  // An unknown id throws here, before the first job is changed.
  for (const auto& id : ids) requireJob(id);
  Clock::Date date = clock_.date();
  bool lasts = false;
  for (const auto& id : ids) {
    OfflineJob& job = requireJob(id);
    // Has to be asked before `change` overwrites the state.
    const bool wentOn = goesOnByItself(job);
    change(job, update, date);
    // Nothing needs writing while a job moves between states that a restart resumes alike.
    // Entering or leaving that group does, and one such job is enough for a single save of the
    // whole batch.
    lasts = lasts || !wentOn || !goesOnByItself(job);
    date += kStep;
    announce(job);
  }
  if (lasts) saveIndex();
}

void OfflineVault::recordProgress(const std::string& id, std::int64_t completedAssets,
                                  std::int64_t receivedBytes, const OfflineAccount& account) {
  openFor(account);
  const auto job = index_.jobs.find(id);
  // Reports can arrive late. One for a job that is gone, no longer downloads or has since
  // completed another asset is dropped, so it cannot set the bytes back.
  if (job == index_.jobs.end() || job->second.state != State::downloading ||
      job->second.completedAssets != completedAssets) {
    return;
  }
  // Capped at the total: 120 bytes received of 100 count as 100. The state stays as it is, so the
  // step is announced without a write of the index.
  updateJob(id, {.completedBytes = std::min(receivedBytes, job->second.totalBytes)}, account);
}

}  // namespace velmor
