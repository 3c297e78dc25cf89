#include <algorithm>

#include "core/notifications.h"
#include "vault/offline_vault.h"
#include "vault/references.h"

namespace velmor {

SavedResource& OfflineVault::requireSaved(const ContentResource& resource) {
  const auto saved = index_.resources.find(resource.storageKey());
  if (saved == index_.resources.end()) throw OfflineError::notFound();
  return saved->second;
}

void OfflineVault::addReference(const std::string& reference, const ContentResource& resource,
                                const OfflineAccount& account) {
  openFor(account);
  if (reference.empty()) throw OfflineError::notFound();
  SavedResource& saved = requireSaved(resource);
  OfflineIndex before = index_;
  velmor::addReference(saved, reference);
  saveOrRestore(std::move(before));
}

std::vector<std::string> OfflineVault::removeReference(const std::string& reference,
                                                       const ContentResource& resource,
                                                       const OfflineAccount& account) {
  openFor(account);
  const SavedResource& saved = requireSaved(resource);
  OfflineIndex before = index_;
  bool switchedOff = false;
  if (isSubscription(reference) && !isUnsubscribed(index_, resource)) {
    // Whoever gives up a subscription does not want its content back with the next refresh. One that is over
    // may begin again.
    if (!index_.automaticDisabled) index_.automaticDisabled.emplace();
    switchedOff = index_.automaticDisabled->insert(resource.scopeKey()).second;
  }
  const std::string key = resource.storageKey();
  // Otherwise a download that is still to come would bring the reference back.
  if (!saved.references.contains(reference) && !isAwaited(index_, key, reference)) {
    if (switchedOff) saveOrRestore(std::move(before));
    return {};
  }
  const Released released = releaseReference(index_, key, reference);
  saveOrRestore(std::move(before), released.directories);
  announce(released.jobs);
  notify(OfflineRoomMade{});
  return released.jobs;
}

ContentManifest OfflineVault::manifest(const ContentResource& resource) {
  open();
  return requireSaved(resource).manifest;
}

OfflineReadableAsset OfflineVault::readableAsset(const ContentResource& resource,
                                                 const std::string& assetId) {
  const OfflineAccount account = open();
  SavedResource& saved = requireSaved(resource);
  const auto& assets = saved.manifest.assets;
  const auto asset = std::ranges::find(assets, assetId, &ContentAsset::id);
  if (asset == assets.end()) throw OfflineError::notFound();
  saved.accessedAt = clock_.date();
  const auto file = folder_.pathOf(account, saved.directory) / asset->sealedName();
  if (!mayBeWhole(file, *asset)) throw OfflineError::corrupted();
  return {account, file, *asset, assetContext(account, saved.manifest.resource, assetId), {}};
}

bool OfflineVault::isWhole(const std::filesystem::path& file, const ContentAsset& asset) const {
  return mayBeWhole(file, asset) && !unreadable_.contains(file);
}

bool OfflineVault::mayBeWhole(const std::filesystem::path& file, const ContentAsset& asset) const {
  // Throws when it can't tell: on a server a file that can't be read now may be whole in a moment.
  return std::filesystem::exists(file) &&
         std::filesystem::file_size(file) ==
             static_cast<std::uintmax_t>(ChunkCipher::sealedSize(asset.sizeBytes)) &&
         !damaged_.contains(file);
}

void OfflineVault::markDamaged(const OfflineReadableAsset& asset) { damaged_.insert(asset.file); }
void OfflineVault::markUnreadable(const OfflineReadableAsset& asset) { unreadable_.insert(asset.file); }

std::string OfflineVault::cacheEntryId(const ContentManifest& manifest, const ContentAsset& asset) {
  const ContentResource& resource = manifest.resource;
  return sha256Hex(resource.storageKey() + '\0' + resource.revision.value_or("") + '\0' + asset.id);
}

std::optional<OfflineReadableAsset> OfflineVault::cachedAsset(const ContentManifest& manifest,
                                                              const ContentAsset& asset) {
  const OfflineAccount account = open();
  if (!index_.cachedAssets) return std::nullopt;
  const auto entry = index_.cachedAssets->find(cacheEntryId(manifest, asset));
  if (entry == index_.cachedAssets->end()) return std::nullopt;
  CachedContentAsset& cached = entry->second;
  cached.accessedAt = clock_.date();
  const auto file = folder_.pathOf(account, cached.file);
  if (damaged_.contains(file)) return std::nullopt;
  if (!std::filesystem::exists(file)) throw OfflineError::corrupted();
  return OfflineReadableAsset{account, file, cached.asset, cached.context, {}};
}

std::optional<OfflineReadableAsset> OfflineVault::cachedResponse(const ContentResource& resource) {
  return cachedAsset({.resource = resource}, {.id = "response"});
}

}  // namespace velmor
