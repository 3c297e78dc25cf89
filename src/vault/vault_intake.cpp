/*
 * Seals plaintext files into the vault in up to three moves: a short call on the vault reserves
 * room, a worker thread encrypts, and a second short call records the result or gives the room
 * back. Captures and cached assets carry a failure of the worker into that second call as a value,
 * so the clean-up happens in one place. A capture goes through the job and staging steps of a
 * download, while a cached asset gets a file of its own and enters the index in memory first. For
 * a download that is already staged, only the sealing is done here.
 */
#include "vault/vault_intake.h"

#include <algorithm>
#include <chrono>
#include <ranges>
#include <utility>

#include "core/clock.h"
#include "core/identifiers.h"
#include "core/text.h"

namespace velmor {
namespace {

/// The pages of a document arrive one after another. The index is written once for all that come meanwhile.
constexpr std::chrono::milliseconds kTogether{500};
constexpr auto kCaptureReference = "manual:scc";
constexpr auto kCaptureFailed = "Local capture could not be saved.";

using FilesById = std::map<std::string, std::filesystem::path>;

// Equal counts together with a hit for each asset id mean that no file is missing and none is left
// over, as long as the ids differ. For assets a and b, the files a, b and c fail the count, and a
// and c fail the lookup. The later `files.at(asset.id)` relies on this check.
void requireOneFileEach(const ContentManifest& manifest, const FilesById& files) {
  const bool matches = files.size() == manifest.assets.size() &&
                       std::ranges::all_of(manifest.assets, [&](const ContentAsset& asset) {
                         return files.contains(asset.id);
                       });
  if (!matches) throw OfflineError::invalidManifest("local capture assets");
}

ChunkCipher::SealedFile seal(const OfflineVault::Staging& staging, const ContentAsset& asset,
                             const std::filesystem::path& source, const ChunkCipher::Check& check,
                             Files& files) {
  // A source of another length is refused before it is encrypted, which also catches assets that
  // come without a digest. A source that does not exist throws from `file_size` itself.
  if (std::filesystem::file_size(source) != static_cast<std::uintmax_t>(asset.sizeBytes)) {
    throw OfflineError::corrupted();
  }
  return ChunkCipher::sealFile(source, staging.folder / asset.sealedName(), staging.account.key,
                               assetContext(staging.account, staging.manifest.resource, asset.id), check,
                               files);
}

// The expected digest is lowered before it is compared, so a manifest that spells it AB12 matches
// ab12. An asset without a digest passes.
void requireDigest(const ContentAsset& asset, const ChunkCipher::SealedFile& sealed) {
  if (asset.sha256 && asciiLowerCased(*asset.sha256) != sealed.sha256) throw OfflineError::corrupted();
}

// `beginCapture` puts this key into `captures_` and `finishCapture` has to build the same one to
// take it out. With the generation in front, captures under two generations do not block each
// other.
std::string captureKey(const OfflineAccount& account, const ContentManifest& manifest) {
  return account.generation + manifest.resource.storageKey();
}

}  // namespace

// The check reports by throwing, so the cipher needs no result from it to stop halfway. It owns
// its copies of the account and the stop token, but refers to the coordinator, which must outlive
// it.
ChunkCipher::Check VaultIntake::whileCurrent(OfflineAccount account, std::stop_token stop) const {
  return [&accounts = accounts_, account = std::move(account), stop = std::move(stop)] {
    if (stop.stop_requested()) throw Cancelled();
    accounts.ensureCurrent(account);
  };
}

// The parameters are taken by value because the lambdas refer to them across suspensions.
// References to objects of the caller could dangle by then.
Task<SavedResource> VaultIntake::saveLocalCapture(ContentManifest manifest, FilesById files,
                                                  OfflineAccount account) {
  // The manifest and the files are checked before `beginCapture`, so bad input leaves no job
  // behind.
  const auto capture = co_await vault_.run([&](OfflineVault& vault) {
    manifest.validate(account.ownerId, true);
    requireOneFileEach(manifest, files);
    return vault.beginCapture(manifest, account);
  });
  // A failure is held as a value here. Thrown at once, it would skip `finishCapture`, the key
  // would stay in `captures_`, and later captures of this resource would be refused.
  const auto sealed = co_await outcome(onWorker([&](const std::stop_token& stop) {
    const auto check = whileCurrent(account, stop);
    std::int64_t bytes = 0;
    for (const ContentAsset& asset : manifest.assets) {
      const auto file = seal(capture, asset, files.at(asset.id), check, files_);
      if (asset.sha256 && *asset.sha256 != file.sha256) throw OfflineError::corrupted();
      bytes += file.bytes;
    }
    // Asked once more after the last file, so that a stop or a change of account since the cipher
    // last asked still counts as a failure.
    check();
    return bytes;
  }));
  co_return co_await vault_.run([&](OfflineVault& vault) { return vault.finishCapture(capture, sealed); });
}

OfflineVault::Staging OfflineVault::beginCapture(const ContentManifest& manifest,
                                                 const OfflineAccount& account) {
  openFor(account);
  const std::string key = captureKey(account, manifest);
  // This comes before the job is added, because `enqueueJob` joins an unfinished job of the same
  // resource. A second capture would otherwise share the job of the first and could stop it.
  if (captures_.contains(key)) throw OfflineError::cancelled();
  const auto job = enqueueJob(manifest.resource, kCaptureReference, false, account);
  try {
    auto capture = stage(requireJob(job.id), manifest, account);
    // Noted only once the staging stands. If something fails earlier, the handler below has just
    // the job to stop.
    captures_.insert(key);
    return capture;
  } catch (...) {
    attempt([&] { stopDownload(job.id, OfflineJob::State::failed, kCaptureFailed, account); });
    throw;
  }
}

SavedResource OfflineVault::finishCapture(const Staging& capture, const Outcome<std::int64_t>& sealedBytes) {
  // Taken out before anything that can throw, so a failed capture can be tried again.
  captures_.erase(captureKey(capture.account, capture.manifest));
  try {
    // `value()` throws the worker's failure inside this block. A failed sealing and a failed
    // finish thus take the same way: the job is marked as failed and the first error goes on to
    // the caller.
    finishDownload(capture, sealedBytes.value());
  } catch (...) {
    attempt(
        [&] { stopDownload(capture.job.id, OfflineJob::State::failed, kCaptureFailed, capture.account); });
    throw;
  }
  return requireSaved(capture.manifest.resource);
}

Task<std::int64_t> VaultIntake::sealAsset(OfflineVault::Staging staging, ContentAsset asset,
                                          std::filesystem::path source) {
  const auto sealed = co_await onWorker([&](const std::stop_token& stop) {
    return seal(staging, asset, source, whileCurrent(staging.account, stop), files_);
  });
  // The digest is known only after the sealing. On a mismatch the sealed file stays in the staging
  // folder, which belongs to the running download.
  requireDigest(asset, sealed);
  co_return sealed.bytes;
}

Task<OfflineReadableAsset> VaultIntake::storeCachedAsset(ContentManifest manifest, ContentAsset asset,
                                                         std::filesystem::path source,
                                                         OfflineAccount account) {
  const auto caching =
      co_await vault_.run([&](OfflineVault& vault) { return vault.beginCaching(manifest, asset, account); });
  const auto sealed = co_await outcome(onWorker([&](const std::stop_token& stop) {
    return ChunkCipher::sealFile(source, caching.file, account.key, caching.entry.context,
                                 whileCurrent(account, stop), files_);
  }));
  const bool isFirst =
      co_await vault_.run([&](OfflineVault& vault) { return vault.finishCaching(caching, sealed); });
  // One that failed, as on a full disk, has left them all to the next.
  if (isFirst || !saving_.runs()) {
    // One delayed save serves a burst. Assets finished at 0, 100 and 300 ms share the write at
    // about 500 ms, since `finishCaching` answers true only for the first and the task still runs
    // for the others.
    saving_ = spawnLasting([this]() -> Task<> {
      co_await Clock::system().sleep(kTogether);
      co_await vault_.run([](OfflineVault& vault) { vault.saveCached(); });
    });
  }
  co_return OfflineReadableAsset{account, caching.file, caching.entry.asset, caching.entry.context, {}};
}

OfflineVault::Caching OfflineVault::beginCaching(const ContentManifest& manifest, const ContentAsset& asset,
                                                 const OfflineAccount& account) {
  openFor(account);
  const std::string id = cacheEntryId(manifest, asset);
  // The new UUID gives each copy of an asset its own file and its own reservation, so a fresh copy
  // never writes over one that is being read. The entry id is built without it, which lets the
  // newer entry replace the older.
  const CachedContentAsset entry{.resourceId = manifest.resource.storageKey(),
                                 .revision = manifest.resource.revision.value_or(""),
                                 .asset = asset.withoutInlineBody(),
                                 .file = "cache/" + id + "." + newUuid() + ".sealed",
                                 .encryptedBytes = ChunkCipher::sealedSize(asset.sizeBytes),
                                 .accessedAt = clock_.date(),
                                 .context = assetContext(account, manifest.resource, asset.id)};
  const auto file = folder_.pathOf(account, entry.file);
  // The page gets all addresses of a document first, and reads them afterwards.
  makeRoom(entry.encryptedBytes, assetContext(account, manifest.resource, ""));
  folder_.createFolder(file.parent_path());
  // Reserved last, so that a failure to make room or to create the folder leaves no reservation
  // behind.
  reservations_[entry.file] = entry.encryptedBytes;
  return {account, id, entry, file};
}

bool OfflineVault::finishCaching(const Caching& caching, const Outcome<ChunkCipher::SealedFile>& sealed) {
  const CachedContentAsset& entry = caching.entry;
  try {
    // The account may have changed while the worker was sealing. Asked inside the block, a refusal
    // also removes the sealed file and the reservation.
    openFor(caching.account);
    confirmReservation(entry.file, sealed.value().bytes);
    requireDigest(entry.asset, sealed.value());
  } catch (...) {
    reservations_.erase(entry.file);
    folder_.removeUnused(caching.file);
    throw;
  }
  if (!index_.cachedAssets) index_.cachedAssets.emplace();
  const auto replaced = exchangeEntry(*index_.cachedAssets, caching.entryId, entry);
  // Until the next save the index on disk can still name the old file, so it is noted here and not
  // deleted.
  if (replaced) replaced_.push_back(*replaced);
  // The old value of the flag tells whether a save is already due: false gives true, and the
  // caller plans one.
  return !std::exchange(hasUnsavedCache_, true);
}

void OfflineVault::saveCached() {
  closeAccount();
  if (hasUnsavedCache_) saveIndex();
}

}  // namespace velmor
