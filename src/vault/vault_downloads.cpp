#include <algorithm>

#include "core/identifiers.h"
#include "vault/offline_vault.h"
#include "vault/references.h"

namespace velmor {
namespace {

std::string stagingOf(const OfflineAccount& account, const std::string& jobId) {
  return "staging/" + account.generation + "/" + jobId;
}

/// What the index will say of a finished download; it takes over who kept the earlier revision.
SavedResource savedFrom(const OfflineIndex& index, const OfflineJob& job, const ContentManifest& manifest) {
  const auto entry = index.resources.find(manifest.resource.storageKey());
  const SavedResource earlier = entry == index.resources.end() ? SavedResource{} : entry->second;
  SavedResource saved{.manifest = manifest.withoutInlineBodies(), .references = earlier.references};
  if (!job.cached) saved.references.merge(referencesOf(job));
  saved.cached = job.cached && saved.references.empty();
  saved.subscribed = earlier.subscribed;
  noteSubscribed(index, saved);
  return saved;
}

/// A job can be from before somebody saved the court matter by hand, with orders that it would take away.
void keepOlderOrders(const OfflineIndex& index, OfflineJob& job) {
  const bool fetchesLatest = job.resource.orderCoverage == "latest5";
  if (fetchesLatest && isKeptByPerson(index, job.resource)) job.resource.orderCoverage = "all";
}

/// Whether somebody has asked for other orders of the court matter than the download fetches.
bool wantsOtherOrders(const OfflineJob& job, const OfflineJob& fetched) {
  return job.resource.kind == "courtMatter" && job.resource.orderCoverage != fetched.resource.orderCoverage;
}

}  // namespace

void OfflineVault::requireRoom(const std::string& jobId, const OfflineAccount& account) {
  openFor(account);
  makeRoom(requireJob(jobId).totalBytes);
}

std::optional<OfflineVault::Staging> OfflineVault::beginDownload(const OfflineJob& job,
                                                                 const ContentManifest& manifest,
                                                                 const OfflineAccount& account) {
  openFor(account);
  OfflineJob& stored = requireJob(job.id);
  if (!isActive(stored)) throw OfflineError::cancelled();
  keepOlderOrders(index_, stored);
  if (wantsOtherOrders(stored, job)) {
    updateJob(job.id, {.state = OfflineJob::State::queued}, account);
    return std::nullopt;
  }
  const auto saved = index_.resources.find(job.resource.storageKey());
  if (saved != index_.resources.end() && isCurrent(saved->second, manifest)) {
    if (!stored.cached) {
      for (const auto& reference : referencesOf(stored)) velmor::addReference(saved->second, reference);
      noteSubscribed(index_, saved->second);
    }
    saved->second.savedAt = clock_.date();
    change(stored, {.state = OfflineJob::State::complete}, saved->second.savedAt);
    hasUnsavedJobs_ = true;
    announce(stored);
    return std::nullopt;
  }
  return stage(stored, manifest, account);
}

bool OfflineVault::isCurrent(const SavedResource& saved, const ContentManifest& manifest) const {
  const auto folder = folder_.pathOf(*opened_, saved.directory);
  return saved.manifest.resource.revision == manifest.resource.revision &&
         std::ranges::all_of(manifest.assets, [&](const ContentAsset& asset) {
           return isWhole(folder / asset.sealedName(), asset);
         });
}

OfflineVault::Staging OfflineVault::stage(OfflineJob& job, const ContentManifest& manifest,
                                          const OfflineAccount& account) {
  manifest.validate(account.ownerId, true);
  if (job.resource.storageKey() != manifest.resource.storageKey()) {
    throw OfflineError::invalidManifest("download identity");
  }
  discardStaging(job.id, account);
  const auto bytes = manifest.estimatedSealedBytes();
  // Known also while there is no room, for `requireRoom`.
  job.totalAssets = static_cast<std::int64_t>(manifest.assets.size());
  job.totalBytes = manifest.totalBytes();
  makeRoom(bytes);
  auto folder = folder_.pathOf(account, stagingOf(account, job.id));
  folder_.createEmptyFolder(folder);
  reservations_[job.id] = bytes;
  change(job, {.state = OfflineJob::State::downloading, .completedAssets = 0, .completedBytes = 0},
         clock_.date());
  announce(job);
  return {account, job, manifest, std::move(folder)};
}

void OfflineVault::discardStaging(const std::string& jobId, const OfflineAccount& account) noexcept {
  if (isOpen(account)) reservations_.erase(jobId);
  folder_.removeUnused(folder_.pathOf(account, stagingOf(account, jobId)));
}

void OfflineVault::finishDownload(const Staging& staging, std::int64_t sealedBytes) {
  const auto& [account, job, manifest, folder] = staging;
  openFor(account);
  const auto stored = index_.jobs.find(job.id);
  if (stored == index_.jobs.end() || stored->second.state != OfflineJob::State::downloading) {
    throw OfflineError::cancelled();
  }
  keepOlderOrders(index_, stored->second);
  if (wantsOtherOrders(stored->second, job)) {
    discardStaging(job.id, account);
    updateJob(job.id, {.state = OfflineJob::State::queued}, account);
    return;
  }
  confirmReservation(job.id, sealedBytes);
  for (const ContentAsset& asset : manifest.assets) {
    if (!std::filesystem::exists(folder / asset.sealedName())) {
      throw OfflineError::invalidManifest("missing " + asset.id);
    }
  }

  const std::string key = manifest.resource.storageKey();
  SavedResource saved = savedFrom(index_, stored->second, manifest);
  saved.directory = "resources/" + key + "/" + newUuid();
  saved.encryptedBytes = sealedBytes;
  saved.savedAt = saved.accessedAt = clock_.date();
  const auto revision = folder_.pathOf(account, saved.directory);
  folder_.createFolder(revision.parent_path());
  folder_.move(folder, revision);
  bringIn(saved, requireJob(job.id));
  announce(requireJob(job.id));
}

void OfflineVault::bringIn(const SavedResource& saved, OfflineJob& job) {
  const auto files = folder_.pathOf(*opened_, saved.directory);
  const ContentManifest& manifest = saved.manifest;
  try {
    folder_.settle(files);
    OfflineIndex before = index_;
    change(job,
           {.state = OfflineJob::State::complete,
            .completedAssets = static_cast<std::int64_t>(manifest.assets.size()),
            .completedBytes = manifest.totalBytes()},
           saved.savedAt);
    const auto replaced = exchangeEntry(index_.resources, manifest.resource.storageKey(), saved);
    saveOrRestore(std::move(before), {}, saved.directory);
    if (replaced) replaced_.push_back(*replaced);
  } catch (const ReplacedOnlyForNow&) {
    // The index on disk may name either files; the next opening removes those that it does not.
    throw;
  } catch (...) {
    folder_.removeUnused(files);
    throw;
  }
}

void OfflineVault::stopDownload(const std::string& jobId, OfflineJob::State state, const std::string& error,
                                const OfflineAccount& account) {
  discardStaging(jobId, account);
  openFor(account);
  const auto job = index_.jobs.find(jobId);
  if (job == index_.jobs.end() || !isActive(job->second)) return;
  updateJob(jobId, {.state = state, .error = error}, account);
}

}  // namespace velmor
