#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "core/clock.h"
#include "core/outcome.h"
#include "vault/chunk_cipher.h"
#include "vault/mobile_account_coordinator.h"
#include "vault/offline_index.h"
#include "vault/readable_asset.h"
#include "vault/vault_folder.h"

namespace velmor {

/// The sealed offline content of the signed-in owner: saved resources, downloads, groups and cached replies,
/// all listed in one index an owner and kept within one budget for the device.
///
/// Synchronous and for one thread: everybody but the tests reaches it through `Isolated<OfflineVault>`.
/// Every operation serves the coordinator's current account. One that is given an account throws
/// `OfflineError::accountChanged` unless that account is still the current one; without any account all
/// throw `OfflineError::locked`. Other failures are `OfflineError` or `std::system_error`. When the index
/// cannot be saved, nothing changes, unless said otherwise.
class OfflineVault {
 public:
  OfflineVault(std::filesystem::path root, const MobileAccountCoordinator& accounts,
               Clock& clock = Clock::system(), Files& files = Files::system());

  // Opening and closing: offline_vault.cpp

  /// Loads the current account's index if another or none is open, or if another one lies on disk: the data
  /// folder was away for a moment, or has come back. Interrupts downloads that were running, and removes
  /// files that nothing names. What does not open is kept, out of the way.
  OfflineAccount open();
  /// Tells whether the index is still the same: counts those that `open` has loaded for this account, which
  /// are several only if the folder was away.
  int listsRead();
  /// Forgets the open index unless it is still the current account's.
  void closeAccount();
  /// For `MobileAccountCoordinator::BeforeNewKey`: keeps what the missing key had sealed, out of the way
  /// until it is back.
  void putAside(const std::string& directoryName);
  /// Removes the folder of an owner; `removeAccount` does it together with the key.
  void removeFolder(const std::string& directoryName);

  // Status, budget, groups and subscriptions: vault_settings.cpp

  OfflineStatus status();
  /// Newest first.
  std::vector<SavedResource> list();
  /// Evicts what no longer fits. Takes 1, 2, 5, 10 or 20.
  OfflineStatus setBudget(std::int64_t gigabytes, const OfflineAccount& account);
  std::vector<OfflineDownloadGroup> allGroups();
  void updateGroup(OfflineDownloadGroup group, const OfflineAccount& account);
  /// Gives the ids of the jobs whose downloads must stop.
  std::vector<std::string> removeGroup(const std::string& id, const OfflineAccount& account);
  /// Whether the resource is downloaded again by itself when it changes; one answer for all its cases.
  bool isAutomatic(const ContentResource& resource);
  void setAutomatic(bool enabled, const ContentResource& resource, const OfflineAccount& account);
  void updateSubscriptions(const std::vector<ContentResource>& subscribed, const OfflineAccount& account);

  // Jobs: vault_jobs.cpp

  struct DownloadRequest {
    ContentResource resource;
    std::string reference;  // Who keeps it. A `cached` one needs none, and may be evicted later.
    bool cached = false;
  };
  enum class AskedBy { person, program };
  /// Queues downloads with one save of the index. Joins the job of a resource that waits or runs already. For
  /// a person one that was paused or interrupted starts over: otherwise it is tried in its time.
  std::vector<OfflineJob> enqueueJobs(const std::vector<DownloadRequest>& requests,
                                      const OfflineAccount& account, AskedBy who = AskedBy::person);
  OfflineJob enqueueJob(const ContentResource& resource, const std::string& reference, bool cached,
                        const OfflineAccount& account);

  OfflineJob job(const std::string& id, const OfflineAccount& account);
  /// All jobs, by id, as they stand until the next call.
  const std::map<std::string, OfflineJob>& jobs(const OfflineAccount& account);

  /// Absent fields stay as they are, but an absent error clears the earlier one.
  struct JobUpdate {
    std::optional<OfflineJob::State> state;
    std::optional<std::int64_t> completedAssets;
    std::optional<std::int64_t> completedBytes;
    std::optional<std::string> error;

    /// Back in the queue, from the beginning.
    static JobUpdate startOver() {
      return {.state = OfflineJob::State::queued, .completedAssets = 0, .completedBytes = 0};
    }
  };
  /// Announces the job as `OfflineJobChanged`. What happens between queueing and the end, interruptions too,
  /// reaches the disk with the next other change, because a restart interrupts the job anyway. An end that
  /// cannot be saved has come all the same, and stays in memory until then too.
  OfflineJob updateJob(const std::string& id, const JobUpdate& update, const OfflineAccount& account);
  /// For what the next start must know of jobs, but which is not worth a save for each: it reaches the disk
  /// with the next other change, or with `saveKept`.
  void keepJobs(const OfflineAccount& account);
  void saveKept(const OfflineAccount& account);
  /// Queues the job again, from the beginning. One that nobody wants any more is the person's from now on.
  OfflineJob retryJob(const std::string& id, const OfflineAccount& account);
  /// As `updateJob` for many, in this order, with one save of the index.
  void updateJobs(const std::vector<std::string>& ids, const JobUpdate& update,
                  const OfflineAccount& account);
  /// Ignored unless the job is downloading and has completed exactly so many assets.
  void recordProgress(const std::string& id, std::int64_t completedAssets, std::int64_t receivedBytes,
                      const OfflineAccount& account);

  // One download: vault_downloads.cpp

  /// A download on its way. `VaultIntake::sealAsset` brings its assets into the folder.
  struct Staging {
    OfflineAccount account;
    OfflineJob job;
    ContentManifest manifest;
    std::filesystem::path folder;
  };
  /// Throws `OfflineError::capacity` unless there is room, evicting if need be, for what the job needed the
  /// last time.
  void requireRoom(const std::string& jobId, const OfflineAccount& account);
  /// Starts the download of a manifest that was fetched for the job: reserves its bytes, evicting if need be.
  /// Gives none when nothing is to be downloaded now: the saved copy is current and whole, which completes
  /// the job and is left to `saveKept`, or the job meanwhile covers other orders of its court matter, which
  /// queues it again. Throws `OfflineError::cancelled` when the job has ended.
  std::optional<Staging> beginDownload(const OfflineJob& job, const ContentManifest& manifest,
                                       const OfflineAccount& account);
  /// Makes the sealed files, of so many bytes, the saved revision of their resource, in place of an earlier
  /// one, and completes the job; or queues it again, as above. When it fails, the earlier revision is intact
  /// and the sealed files may be gone.
  void finishDownload(const Staging& staging, std::int64_t sealedBytes);
  /// Says why a download failed, unless its job has ended otherwise meanwhile, and discards what it staged.
  void stopDownload(const std::string& jobId, OfflineJob::State state, const std::string& error,
                    const OfflineAccount& account);
  /// For a download that ends without a word, as when the program quits: its job stays as it is.
  void discardStaging(const std::string& jobId, const OfflineAccount& account) noexcept;

  // Saved and cached content: vault_content.cpp

  void addReference(const std::string& reference, const ContentResource& resource,
                    const OfflineAccount& account);
  /// With its last reference a resource leaves the vault, and so does all that was saved only under it. Gives
  /// the ids of the jobs whose downloads must stop.
  std::vector<std::string> removeReference(const std::string& reference, const ContentResource& resource,
                                           const OfflineAccount& account);
  ContentManifest manifest(const ContentResource& resource);
  OfflineReadableAsset readableAsset(const ContentResource& resource, const std::string& assetId);
  /// For whoever finds an asset damaged while reading it. It is no longer given to anybody, and a saved one
  /// is replaced when its resource is saved again.
  void markDamaged(const OfflineReadableAsset& asset);
  /// For one that the disk doesn't give. It counts as damaged only for those who can get another copy: the
  /// disk may just be away.
  void markUnreadable(const OfflineReadableAsset& asset);
  /// Whether the sealed file of an asset is intact, as far as one can tell without opening it.
  bool isWhole(const std::filesystem::path& file, const ContentAsset& asset) const;
  std::optional<OfflineReadableAsset> cachedAsset(const ContentManifest& manifest, const ContentAsset& asset);
  std::optional<OfflineReadableAsset> cachedResponse(const ContentResource& resource);
  /// One entry for each revision and asset; storing again replaces it.
  static std::string cacheEntryId(const ContentManifest& manifest, const ContentAsset& asset);

  // For `VaultIntake`, which seals files between the two halves: vault_intake.cpp

  Staging beginCapture(const ContentManifest& manifest, const OfflineAccount& account);
  SavedResource finishCapture(const Staging& capture, const Outcome<std::int64_t>& sealedBytes);

  struct Caching {
    OfflineAccount account;
    std::string entryId;
    CachedContentAsset entry;
    std::filesystem::path file;
  };
  Caching beginCaching(const ContentManifest& manifest, const ContentAsset& asset,
                       const OfflineAccount& account);
  /// The index on disk names the asset with its next save. Tells whether it is the first that waits for one:
  /// then the caller sees to `saveCached`.
  bool finishCaching(const Caching& caching, const Outcome<ChunkCipher::SealedFile>& sealed);
  void saveCached();

 private:
  bool isOpen(const OfflineAccount& account) const;
  void openFor(const OfflineAccount& account);
  void forget();
  void measureOthers();
  /// Then removes the files of `released`, which the index no longer names; on a full disk they go first.
  /// Only with new content, which lies at `incoming`, must all fit the budget.
  void saveIndex(std::vector<std::string> released = {}, const std::string& incoming = {});
  /// The same, but puts the index back to what it was `before` when it fails.
  void saveOrRestore(OfflineIndex before, std::vector<std::string> released = {},
                     const std::string& incoming = {});

  // vault_budget.cpp
  /// Evicts what the index has grown too large for, but not what is `incoming`, and adds what that releases.
  Bytes sealIndex(std::vector<std::string>& released, const std::string& incoming);
  std::int64_t usedBytes() const;
  std::int64_t totalUsedBytes() const;
  std::int64_t reservedBytes() const;
  /// Evicts until so many bytes more fit, or nothing when they never would. For no bytes it evicts what it
  /// can; what is pinned may exceed a new budget, and then nothing more is saved until it fits.
  void makeRoom(std::int64_t bytes, const std::string& incoming = {});
  /// Checks the bytes that were sealed against those reserved, and releases the reservation. Whether they
  /// still fit shows when the index is saved with them.
  void confirmReservation(const std::string& id, std::int64_t bytes);

  OfflineJob& requireJob(const std::string& id);
  OfflineJob& addJob(const DownloadRequest& request, Clock::Date date);
  /// Forgets the oldest, but not those that somebody who asked for them can still try again.
  void pruneFinishedJobs();
  static void change(OfflineJob& job, const JobUpdate& update, Clock::Date date);
  static void announce(const OfflineJob& job);
  /// Those that are still listed.
  void announce(const std::vector<std::string>& jobIds) const;

  bool isCurrent(const SavedResource& saved, const ContentManifest& manifest) const;
  Staging stage(OfflineJob& job, const ContentManifest& manifest, const OfflineAccount& account);
  /// Puts the files of a new revision on disk, and then names them in the index.
  void bringIn(const SavedResource& saved, OfflineJob& job);

  SavedResource& requireSaved(const ContentResource& resource);
  bool mayBeWhole(const std::filesystem::path& file, const ContentAsset& asset) const;

  VaultFolder folder_;
  const MobileAccountCoordinator& accounts_;
  Clock& clock_;

  std::optional<OfflineAccount> opened_;
  OfflineIndex index_;
  /// By account generation.
  std::map<std::string, int> listsRead_;
  std::int64_t otherAccountsBytes_ = 0;  // They change only when one is removed.
  /// Shown, but not held against the budget: nobody can remove it to make room.
  std::int64_t asideBytes_ = 0;
  /// What is to go with the next save: earlier revisions, which only `index.earlier` still names, and cached
  /// assets that were stored again.
  std::vector<std::string> replaced_;
  bool hasUnsavedCache_ = false;
  bool hasUnsavedJobs_ = false;
  /// Bytes of files that are being sealed, by job or cached file.
  std::map<std::string, std::int64_t> reservations_;
  std::set<std::string> captures_;  // running ones, by account generation and storage key
  std::set<std::filesystem::path> damaged_, unreadable_;
};

}  // namespace velmor
