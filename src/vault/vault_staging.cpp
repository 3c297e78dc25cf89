/*
 * Takes a download from an empty staging folder to a saved revision. `prepareStaging` reserves
 * room under the job's id and creates the folder, the files are sealed into it, and `commit`
 * checks them and moves the folder to its final place. `discardStaging` ends an attempt and gives
 * back its room and its files. The index gets its entry only after the move.
 */
#include "core/identifiers.h"
#include "vault/offline_vault.h"
#include "vault/references.h"

namespace velmor {
namespace {

// With the generation in the path, the folder can be found for an account that is no longer the
// open one.
std::string stagingOf(const OfflineAccount& account, const std::string& jobId) {
  return "staging/" + account.generation + "/" + jobId;
}

/// Whether a subscription still covers the resource; `earlier` for one that no subscription keeps.
std::optional<bool> subscribedIn(const OfflineIndex& index, const SavedResource& saved,
                                 std::optional<bool> earlier) {
  if (!hasSubscription(saved)) return earlier;
  // Before the first list of subscriptions has come there is no set, and the resource counts as
  // covered rather than ended.
  return !index.subscriptionKeys || index.subscriptionKeys->contains(saved.manifest.resource.scopeKey());
}

/// What the index will say of a finished download; it takes over who kept the earlier revision.
SavedResource savedFrom(const OfflineIndex& index, const OfflineJob& job, const ContentManifest& manifest) {
  const auto entry = index.resources.find(manifest.resource.storageKey());
  // A first download starts from an empty entry, so its references come from the job alone.
  const SavedResource earlier = entry == index.resources.end() ? SavedResource{} : entry->second;
  SavedResource saved{.manifest = manifest.withoutInlineBodies(), .references = earlier.references};
  if (!job.cached) saved.references.merge(referencesOf(job));
  // A refresh for the cache does not demote a resource: if someone kept the earlier revision, its
  // references carry over and this is false.
  saved.cached = job.cached && saved.references.empty();
  saved.subscribed = subscribedIn(index, saved, earlier.subscribed);
  return saved;
}

}  // namespace

std::filesystem::path OfflineVault::prepareStaging(const std::string& jobId, const ContentManifest& manifest,
                                                   const OfflineAccount& account) {
  openFor(account);
  manifest.validate(account.ownerId, true);
  const auto job = index_.jobs.find(jobId);
  // The manifest must be for the resource that the job was made for, or its files would be saved
  // under another one.
  if (job == index_.jobs.end() || job->second.resource.storageKey() != manifest.resource.storageKey()) {
    throw OfflineError::invalidManifest("download identity");
  }
  // Done before room is made, so that an earlier attempt of this job does not take up space beside
  // the new one.
  discardStaging(jobId, account);
  const auto bytes = manifest.estimatedSealedBytes();
  makeRoom(bytes);
  // Reserved after `makeRoom`, so a failure there leaves nothing to give back.
  reservations_[jobId] = bytes;
  auto staging = folder_.pathOf(account, stagingOf(account, jobId));
  folder_.createEmptyFolder(staging);
  return staging;
}

void OfflineVault::discardStaging(const std::string& jobId, const OfflineAccount& account) noexcept {
  // The reservations are those of the open account. For another one only the folder is removed.
  if (isOpen(account)) reservations_.erase(jobId);
  folder_.removeUnused(folder_.pathOf(account, stagingOf(account, jobId)));
}

SavedResource OfflineVault::commit(const std::string& jobId, const ContentManifest& manifest,
                                   std::int64_t encryptedBytes, const OfflineAccount& account) {
  openFor(account);
  const std::string key = manifest.resource.storageKey();
  const auto job = index_.jobs.find(jobId);
  // The job may have been stopped or replaced while its files were being sealed. Its result is
  // then dropped as cancelled.
  if (job == index_.jobs.end() || job->second.state != OfflineJob::State::downloading ||
      job->second.resource.storageKey() != key) {
    throw OfflineError::cancelled();
  }
  confirmReservation(jobId, encryptedBytes);
  const auto staging = folder_.pathOf(account, stagingOf(account, jobId));
  for (const ContentAsset& asset : manifest.assets) {
    // Looked for before the move, so a missing file leaves both the staging folder and the index
    // entry as they were.
    const bool staged = std::filesystem::exists(staging / (asset.fileKey() + ".sealed"));
    if (!staged) throw OfflineError::invalidManifest("missing " + asset.id);
  }

  SavedResource saved = savedFrom(index_, job->second, manifest);
  // A new folder for each revision means that the move never meets the files of the earlier one.
  saved.directory = "resources/" + key + "/" + newUuid();
  saved.encryptedBytes = encryptedBytes;
  saved.savedAt = saved.accessedAt = clock_.date();
  const auto revision = folder_.pathOf(account, saved.directory);
  // Only the parent is created, since the staging folder itself becomes the revision.
  folder_.createFolder(revision.parent_path());
  folder_.move(staging, revision);
  bringIn(index_.resources, key, saved);
  return saved;
}

}  // namespace velmor
