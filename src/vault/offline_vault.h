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

  /// Loads the current account's index if another or none is open. Interrupts downloads that were running,
  /// and removes files that nothing names. A damaged index is refused and left alone.
  OfflineAccount open();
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

  // Downloads: vault_jobs.cpp

  /// Joins a queued or running download of the same resource. A `cached` one may be evicted later and needs
  /// no reference.
  OfflineJob enqueueJob(const ContentResource& resource, const std::string& reference, bool cached,
                        const OfflineAccount& account);
  OfflineJob job(const std::string& id, const OfflineAccount& account);

  /// Absent fields stay as they are, but an absent error clears the earlier one.
  struct JobUpdate {
    std::optional<OfflineJob::State> state;
    const ContentManifest* manifest = nullptr;  // sets the totals
    std::optional<std::int64_t> completedAssets;
    std::optional<std::int64_t> completedBytes;
    std::optional<std::string> error;
  };
  /// Announces the job as `OfflineJobChanged`. Mere progress reaches the disk with the next other change.
  /// What cannot be saved has happened all the same, and stays in memory until then too.
  OfflineJob updateJob(const std::string& id, const JobUpdate& update, const OfflineAccount& account);
  /// Ignored unless the job is downloading and has completed exactly so many assets.
  void recordProgress(const std::string& id, std::int64_t completedAssets, std::int64_t receivedBytes,
                      const OfflineAccount& account);

  // Staging and committing: vault_staging.cpp

  /// Reserves the manifest's bytes, evicting if need be, and gives an empty folder for its sealed files, each
  /// named by `ContentAsset::fileKey` and ".sealed".
  std::filesystem::path prepareStaging(const std::string& jobId, const ContentManifest& manifest,
                                       const OfflineAccount& account);
  /// Makes the staged files the saved revision of their resource, in place of an earlier one. When it fails,
  /// the earlier one is intact and the staged files may be gone.
  SavedResource commit(const std::string& jobId, const ContentManifest& manifest, std::int64_t encryptedBytes,
                       const OfflineAccount& account);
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
  std::optional<OfflineReadableAsset> cachedAsset(const ContentManifest& manifest, const ContentAsset& asset);
  std::optional<OfflineReadableAsset> cachedResponse(const ContentResource& resource);
  /// One entry for each revision and asset; storing again replaces it.
  static std::string cacheEntryId(const ContentManifest& manifest, const ContentAsset& asset);

  // For `VaultIntake`, which seals files between the two halves: vault_intake.cpp

  struct Capture {
    OfflineAccount account;
    ContentManifest manifest;
    std::string jobId;
    std::filesystem::path staging;
  };
  Capture beginCapture(const ContentManifest& manifest, const OfflineAccount& account);
  /// `sealedBytes` are those of all files in the staging folder.
  SavedResource finishCapture(const Capture& capture, const Outcome<std::int64_t>& sealedBytes);

  struct Caching {
    OfflineAccount account;
    std::string entryId;
    CachedContentAsset entry;
    std::filesystem::path file;
  };
  Caching beginCaching(const ContentManifest& manifest, const ContentAsset& asset,
                       const OfflineAccount& account);
  void finishCaching(const Caching& caching, const Outcome<ChunkCipher::SealedFile>& sealed);

 private:
  bool isOpen(const OfflineAccount& account) const;
  void openFor(const OfflineAccount& account);
  void forget();
  enum class Limit { none, budget };
  /// Then removes the files of `released`, which the index no longer names; on a full disk they go first.
  void saveIndex(std::vector<std::string> released = {}, Limit limit = Limit::none);
  /// The same, but puts the index back to what it was `before` when it fails.
  void saveOrRestore(OfflineIndex before, std::vector<std::string> released = {}, Limit limit = Limit::none);

  // vault_budget.cpp
  /// Evicts when the index would grow too large, and adds what that releases.
  Bytes sealIndex(std::vector<std::string>& released);
  std::int64_t usedBytes() const;
  std::int64_t totalUsedBytes() const;
  std::int64_t reservedBytes() const;
  void makeRoom(std::int64_t bytes);
  /// Checks the bytes that were sealed against those reserved, and releases the reservation.
  void confirmReservation(const std::string& id, std::int64_t bytes);

  std::map<std::string, OfflineJob>::iterator requireJob(const std::string& id);
  SavedResource& requireSaved(const ContentResource& resource);
  void pruneFinishedJobs();
  /// Names new files in the index in place of earlier ones. When it fails, the earlier ones are intact.
  template <class Table>
  void bringIn(Table& table, const std::string& key, const typename Table::mapped_type& entry);
  void failCapture(const Capture& capture) noexcept;

  VaultFolder folder_;
  const MobileAccountCoordinator& accounts_;
  Clock& clock_;

  std::optional<OfflineAccount> opened_;
  OfflineIndex index_;
  std::int64_t otherAccountsBytes_ = 0;  // They change only when one is removed.
  /// Earlier revisions, which the index on disk no longer names, but the one before it does.
  std::vector<std::string> replaced_;
  /// Bytes of files that are being sealed, by job or cached file.
  std::map<std::string, std::int64_t> reservations_;
  std::set<std::string> captures_;  // running ones, by account generation and storage key
};

}  // namespace velmor
