/*
 * Derives the vault's names for content as SHA-256 digests and adds up asset sizes, going by what
 * the manifest states and not by files.
 */
#include "vault/content_manifest.h"

#include <numeric>

#include "platform/crypto.h"
#include "vault/chunk_cipher.h"

namespace velmor {
namespace {

// The zero bytes keep neighbouring parts apart: "ab", "c" and "a", "bc" give different keys. This
// relies on parts without zero bytes, which ContentResource::validate ensures.
std::string keyOf(const std::vector<std::string>& parts) {
  std::string text = parts.front();
  for (std::size_t i = 1; i < parts.size(); ++i) text.append(1, '\0').append(parts[i]);
  return sha256Hex(text);
}

}  // namespace

std::string ContentResource::storageKey() const {
  return keyOf({kind, id, workspaceId.value_or(""), caseId.value_or("")});
}
std::string ContentResource::scopeKey() const { return keyOf({kind, id, workspaceId.value_or("")}); }

std::string ContentAsset::fileKey() const { return sha256Hex(id); }

ContentAsset ContentAsset::withoutInlineBody() const {
  ContentAsset asset = *this;
  // Emptied, not reset: validation wants exactly one of url and inline body to be present, and the
  // copy must still pass.
  if (asset.inlineBase64) asset.inlineBase64 = "";
  return asset;
}

ContentManifest ContentManifest::withoutInlineBodies() const {
  ContentManifest manifest{version, ownerId, resource, {}, nextCursor};
  for (const ContentAsset& asset : assets) manifest.assets.push_back(asset.withoutInlineBody());
  return manifest;
}

std::int64_t ContentManifest::estimatedSealedBytes() const {
  return std::accumulate(assets.begin(), assets.end(), std::int64_t{0}, [](auto sum, const auto& asset) {
    return sum + ChunkCipher::sealedSize(asset.sizeBytes);
  });
}
std::int64_t ContentManifest::totalBytes() const {
  return std::accumulate(assets.begin(), assets.end(), std::int64_t{0},
                         [](auto sum, const auto& asset) { return sum + asset.sizeBytes; });
}

}  // namespace velmor
