#include "vault/vault_intake.h"

#include <algorithm>
#include <ranges>

#include "core/identifiers.h"
#include "core/text.h"

namespace velmor {
namespace {

constexpr auto kCaptureReference = "manual:scc";
constexpr auto kCaptureFailed = "Local capture could not be saved.";

using FilesById = std::map<std::string, std::filesystem::path>;

void requireOneFileEach(const ContentManifest& manifest, const FilesById& files) {
  const bool matches = files.size() == manifest.assets.size() &&
                       std::ranges::all_of(manifest.assets, [&](const ContentAsset& asset) {
                         return files.contains(asset.id);
                       });
  if (!matches) throw OfflineError::invalidManifest("local capture assets");
}

/// Gives the bytes of the sealed file.
std::int64_t sealCaptured(const ContentAsset& asset, const std::filesystem::path& source,
                          const OfflineVault::Capture& capture, const ChunkCipher::Check& check,
                          Files& files) {
  if (std::filesystem::file_size(source) != static_cast<std::uintmax_t>(asset.sizeBytes)) {
    throw OfflineError::corrupted();
  }
  const auto sealed =
      ChunkCipher::sealFile(source, capture.staging / (asset.fileKey() + ".sealed"), capture.account.key,
                            assetContext(capture.account, capture.manifest.resource, asset.id), check, files);
  if (asset.sha256 && *asset.sha256 != sealed.sha256) throw OfflineError::corrupted();
  return sealed.bytes;
}

std::string captureKey(const OfflineVault::Capture& capture) {
  return capture.account.generation + capture.manifest.resource.storageKey();
}

}  // namespace

ChunkCipher::Check VaultIntake::whileCurrent(OfflineAccount account, std::stop_token stop) const {
  return [&accounts = accounts_, account = std::move(account), stop = std::move(stop)] {
    if (stop.stop_requested()) throw Cancelled();
    accounts.ensureCurrent(account);
  };
}

Task<SavedResource> VaultIntake::saveLocalCapture(ContentManifest manifest, FilesById files,
                                                  OfflineAccount account) {
  const auto capture = co_await vault_.run([&](OfflineVault& vault) {
    manifest.validate(account.ownerId, true);
    requireOneFileEach(manifest, files);
    return vault.beginCapture(manifest, account);
  });
  const auto sealed = co_await outcome(onWorker([&](const std::stop_token& stop) {
    const auto check = whileCurrent(account, stop);
    std::int64_t bytes = 0;
    for (const ContentAsset& asset : manifest.assets) {
      bytes += sealCaptured(asset, files.at(asset.id), capture, check, files_);
    }
    check();
    return bytes;
  }));
  co_return co_await vault_.run([&](OfflineVault& vault) { return vault.finishCapture(capture, sealed); });
}

OfflineVault::Capture OfflineVault::beginCapture(const ContentManifest& manifest,
                                                 const OfflineAccount& account) {
  openFor(account);
  Capture capture{account, manifest, {}, {}};
  if (captures_.contains(captureKey(capture))) throw OfflineError::cancelled();
  capture.jobId = enqueueJob(manifest.resource, kCaptureReference, false, account).id;
  captures_.insert(captureKey(capture));
  try {
    capture.staging = prepareStaging(capture.jobId, manifest, account);
    updateJob(capture.jobId, {.state = OfflineJob::State::downloading, .manifest = &manifest}, account);
  } catch (...) {
    failCapture(capture);
    throw;
  }
  return capture;
}

SavedResource OfflineVault::finishCapture(const Capture& capture, const Outcome<std::int64_t>& sealedBytes) {
  const ContentManifest& manifest = capture.manifest;
  SavedResource saved;
  try {
    saved = commit(capture.jobId, manifest, sealedBytes.value(), capture.account);
  } catch (...) {
    failCapture(capture);
    throw;
  }
  captures_.erase(captureKey(capture));
  // It is saved, whether or not its job can say so.
  attempt([&] {
    updateJob(capture.jobId,
              {.state = OfflineJob::State::complete,
               .completedAssets = static_cast<std::int64_t>(manifest.assets.size()),
               .completedBytes = manifest.totalBytes()},
              capture.account);
  });
  accounts_.ensureCurrent(capture.account);
  return saved;
}

void OfflineVault::failCapture(const Capture& capture) noexcept {
  captures_.erase(captureKey(capture));
  discardStaging(capture.jobId, capture.account);
  attempt([&] {
    updateJob(capture.jobId, {.state = OfflineJob::State::failed, .error = kCaptureFailed}, capture.account);
  });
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
  co_await vault_.run([&](OfflineVault& vault) { vault.finishCaching(caching, sealed); });
  co_return OfflineReadableAsset{account, caching.file, asset, caching.entry.context};
}

OfflineVault::Caching OfflineVault::beginCaching(const ContentManifest& manifest, const ContentAsset& asset,
                                                 const OfflineAccount& account) {
  openFor(account);
  const std::string id = cacheEntryId(manifest, asset);
  const CachedContentAsset entry{.resourceId = manifest.resource.storageKey(),
                                 .revision = manifest.resource.revision.value_or(""),
                                 .asset = asset.withoutInlineBody(),
                                 .file = "cache/" + id + "." + newUuid() + ".sealed",
                                 .encryptedBytes = ChunkCipher::sealedSize(asset.sizeBytes),
                                 .accessedAt = clock_.date(),
                                 .context = assetContext(account, manifest.resource, asset.id)};
  const auto file = folder_.pathOf(account, entry.file);
  makeRoom(entry.encryptedBytes);
  folder_.createFolder(file.parent_path());
  reservations_[entry.file] = entry.encryptedBytes;
  return {account, id, entry, file};
}

void OfflineVault::finishCaching(const Caching& caching, const Outcome<ChunkCipher::SealedFile>& sealed) {
  const CachedContentAsset& entry = caching.entry;
  try {
    openFor(caching.account);
    confirmReservation(entry.file, sealed.value().bytes);
    const auto& expected = entry.asset.sha256;
    if (expected && asciiLowerCased(*expected) != sealed.value().sha256) throw OfflineError::corrupted();
  } catch (...) {
    reservations_.erase(entry.file);
    folder_.removeUnused(caching.file);
    throw;
  }
  if (!index_.cachedAssets) index_.cachedAssets.emplace();
  bringIn(*index_.cachedAssets, caching.entryId, entry);
}

}  // namespace velmor
