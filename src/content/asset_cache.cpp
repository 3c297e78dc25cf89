#include "content/asset_cache.h"

#include <optional>
#include <utility>

#include "core/offline_error.h"
#include "vault/chunk_cipher.h"
#include "vault/while_current.h"

namespace velmor {
namespace {

constexpr int kAtOnce = 8;

std::optional<OfflineReadableAsset> intactCopy(OfflineVault& vault, const ContentManifest& manifest,
                                               const ContentAsset& asset) {
  try {
    const auto copy = vault.cachedAsset(manifest, asset);
    return copy && vault.isWhole(copy->file, copy->asset) ? copy : std::nullopt;
  } catch (const OfflineError& failure) {
    if (failure.kind() != OfflineError::Kind::corrupted) throw;
    return std::nullopt;
  }
}

TransitFile sealedApart(const AssetCache::Fetched& fetched, const OfflineAccount& account,
                        const std::string& context) {
  TransitFile sealed(fetched.file.path().parent_path(), "velmor-read-");
  ChunkCipher::sealFile(fetched.file.path(), sealed.path(), account.key, context);
  return sealed;
}

}  // namespace

Task<OfflineReadableAsset> AssetCache::asset(ContentResource resource, ContentAsset asset,
                                             OfflineAccount account, Fetch fetch) {
  const ContentManifest manifest{.ownerId = account.ownerId, .resource = std::move(resource)};
  if (fetches_.areEnded()) passing_.beginLook();
  co_return co_await fetches_.join(account.generation + OfflineVault::cacheEntryId(manifest, asset),
                                   [this, manifest, asset, account, fetch]() -> Task<OfflineReadableAsset> {
                                     co_return co_await whileCurrent(accounts_, account,
                                                                     obtain(manifest, asset, account, fetch));
                                   });
}

Task<OfflineReadableAsset> AssetCache::obtain(ContentManifest manifest, ContentAsset asset,
                                              OfflineAccount account, Fetch fetch) {
  const auto passing = passing_.find(account, manifest.resource, asset.id);
  const auto copy = co_await vault_.run([&](OfflineVault& vault) {
    const bool isThere = passing && vault.isWhole(passing->file, passing->asset);
    return isThere ? passing : intactCopy(vault, manifest, asset);
  });
  if (copy) co_return *copy;
  const auto turn =
      co_await turns_.try_emplace(manifest.resource.storageKey() + asset.role, kAtOnce).first->second.next();
  const auto fetched = co_await fetch();
  const auto kept =
      co_await outcome(intake_.storeCachedAsset(manifest, fetched.asset, fetched.file.path(), account));
  try {
    co_return kept.value();
  } catch (const OfflineError& failure) {
    if (failure.kind() != OfflineError::Kind::capacity) throw;
  }
  const auto context = assetContext(account, manifest.resource, asset.id);
  const auto sealed = co_await onWorker([&] { return sealedApart(fetched, account, context); });
  co_await stopIfCancelled();
  co_return passing_.keep({account, sealed.path(), fetched.asset.withoutInlineBody(), context, {}},
                          manifest.resource, sealed);
}

}  // namespace velmor
