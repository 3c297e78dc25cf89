#include "offline/cached_replies.h"

#include <memory>
#include <utility>

#include "content/content_get_cache.h"
#include "core/offline_error.h"
#include "platform/content_configuration.h"
#include "platform/crypto.h"
#include "platform/transit_file.h"
#include "vault/while_current.h"

namespace velmor {
namespace {

constexpr std::size_t kLongestBody = 6'291'456;

ContentResource keyOf(const std::string& url) {
  return ContentGETCache::cacheKey(url, ContentHTTPConfiguration::load().apiOrigin);
}

struct Entry {
  ContentManifest manifest;
  TransitFile body;
};

Entry entryFor(const std::string& url, const CachedReplies::Reply& reply, const std::string& ownerId,
               const std::filesystem::path& folder) {
  const auto body = reply.bodyBase64.size() <= kLongestBody ? fromBase64(reply.bodyBase64) : std::nullopt;
  if (!body) throw OfflineError::unauthorized();
  return {ContentGETCache::entry(ownerId, keyOf(url), *body, reply.mimeType),
          TransitFile(folder, "velmor-cache-", *body)};
}

}  // namespace

Task<> CachedReplies::cacheResponse(std::string url, Reply reply, OfflineAccount account) {
  const auto entry =
      co_await onWorker([url, reply = std::move(reply), account, folder = with_.transitFolder] {
        return entryFor(url, reply, account.ownerId, folder);
      });
  co_await intake_.storeCachedAsset(entry.manifest, entry.manifest.assets.front(), entry.body.path(),
                                    account);
}

Task<std::optional<CachedReplies::Reply>> CachedReplies::getCachedResponse(std::string url,
                                                                           OfflineAccount account) {
  co_return co_await whileCurrent(with_.accounts, account, find(std::move(url)));
}

Task<std::optional<CachedReplies::Reply>> CachedReplies::find(std::string url) {
  const auto key = keyOf(url);
  const auto kept =
      co_await with_.vault.run([key](OfflineVault& vault) { return vault.cachedResponse(key); });
  if (!kept) co_return std::nullopt;
  if (kept->asset.sizeBytes > static_cast<std::int64_t>(ContentGETCache::kMaximumBodyBytes)) {
    throw OfflineError::corrupted();
  }
  const auto body = co_await with_.assets.read(*kept);
  co_return Reply{kept->asset.mimeType, co_await onWorker([body] { return base64(*body); })};
}

}  // namespace velmor
