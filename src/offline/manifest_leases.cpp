#include "offline/manifest_leases.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace velmor {
namespace {

constexpr std::chrono::seconds kLifetime{60};
/// Another one would have no better links so soon.
constexpr std::chrono::seconds kJustCome{5};
constexpr std::size_t kMostLeases = 8;
constexpr std::int64_t kMostBytes = 16'777'216;

/// About what the manifest takes in memory.
std::int64_t sizeOf(const ContentManifest& manifest) {
  std::size_t bytes = 1024;
  for (const ContentAsset& asset : manifest.assets) {
    bytes += 256 + asset.id.size() + asset.role.size() + asset.mimeType.size();
    for (const auto* text : {&asset.url, &asset.inlineBase64, &asset.filename})
      bytes += *text ? (*text)->size() : 0;
    if (!asset.httpHeaders) continue;
    for (const auto& [name, value] : *asset.httpHeaders) bytes += name.size() + value.size();
  }
  return static_cast<std::int64_t>(bytes);
}

}  // namespace

bool ManifestLeases::isFresh(const Lease& lease, const std::string& generation) const {
  return lease.generation == generation && clock_.now() - lease.fetchedAt < kLifetime;
}

bool ManifestLeases::hasRoomFor(std::int64_t bytes) const {
  for (const auto& [key, lease] : leases_) bytes += lease.bytes;
  return leases_.size() < kMostLeases && bytes <= kMostBytes;
}

void ManifestLeases::record(Manifest manifest, const std::string& generation) {
  std::erase_if(leases_, [&](const auto& entry) { return !isFresh(entry.second, generation); });
  const auto bytes = sizeOf(*manifest);
  if (bytes > kMostBytes) return;
  const auto key = manifest->resource.storageKey();
  leases_.erase(key);
  while (!hasRoomFor(bytes)) {
    leases_.erase(
        std::ranges::min_element(leases_, {}, [](const auto& entry) { return entry.second.fetchedAt; }));
  }
  leases_.emplace(key, Lease{std::move(manifest), generation, clock_.now(), bytes});
}

ManifestLeases::Manifest ManifestLeases::find(const ContentResource& resource,
                                              const std::string& generation) const {
  const auto found = leases_.find(resource.storageKey());
  const bool isOurs = found != leases_.end() && isFresh(found->second, generation);
  return isOurs ? latest(resource, generation) : nullptr;
}

ManifestLeases::Manifest ManifestLeases::latest(const ContentResource& resource,
                                                const std::string& generation) const {
  const auto found = leases_.find(resource.storageKey());
  if (found == leases_.end() || found->second.generation != generation) return nullptr;
  const auto& manifest = found->second.manifest;
  return !resource.revision || resource.revision == manifest->resource.revision ? manifest : nullptr;
}

void ManifestLeases::giveUp(const Manifest& manifest) {
  std::erase_if(leases_, [&](const auto& entry) {
    return entry.second.manifest == manifest && clock_.now() - entry.second.fetchedAt > kJustCome;
  });
}

void ManifestLeases::keepOnly(const std::optional<std::string>& generation) {
  std::erase_if(leases_, [&](const auto& entry) { return entry.second.generation != generation; });
}

}  // namespace velmor
