/*
 * Holds fetched copies of assets in memory as entries per account and document revision, bounded
 * by the total of their recorded sizes. `keep` adds a copy and `find` looks one up; both mark the
 * document with the present `look_` and then let `letOldestGo` remove whole documents, least
 * recently looked at first. A change of account removes the entries of accounts that are no longer
 * current.
 */
#include "content/passing_assets.h"

#include <algorithm>
#include <utility>

#include "core/outcome.h"

namespace velmor {
namespace {

constexpr std::int64_t kMostBytes = 16'777'216;

std::string keyOf(const OfflineAccount& account, const ContentResource& resource) {
  // The null character keeps key and revision apart: `x1` with `2` and `x` with `12` would
  // otherwise both end in `x12`. A missing revision and an empty one give the same key.
  return account.generation + resource.storageKey() + '\0' + resource.revision.value_or("");
}

}  // namespace

PassingAssets::PassingAssets(const MobileAccountCoordinator& accounts) {
  // The next account may have copies by then.
  accountChange_ = observe<MobileAccountChanged>([this, &accounts](const auto&) {
    std::erase_if(documents_, [&](const auto& entry) {
      return !attempt([&] { accounts.ensureCurrent(entry.second.account); });
    });
  });
}

std::optional<OfflineReadableAsset> PassingAssets::find(const OfflineAccount& account,
                                                        const ContentResource& resource,
                                                        const std::string& assetId) {
  const auto document = documents_.find(keyOf(account, resource));
  // Must precede `letOldestGo`, which spares documents of the present look; that keeps the
  // iterator valid below.
  if (document != documents_.end()) document->second.lastLook = look_;
  letOldestGo();
  if (document == documents_.end()) return std::nullopt;
  const auto copy = document->second.copies.find(assetId);
  if (copy == document->second.copies.end()) return std::nullopt;
  return copy->second.asset;
}

OfflineReadableAsset PassingAssets::keep(OfflineReadableAsset asset, const ContentResource& resource,
                                         TransitFile file) {
  const auto held = std::make_shared<const TransitFile>(std::move(file));
  asset.passing = held;
  auto& document = documents_.try_emplace(keyOf(asset.account, resource), asset.account).first->second;
  document.lastLook = look_;
  // A copy with the same asset id is replaced, so it is not counted twice.
  document.copies.insert_or_assign(asset.asset.id, Copy{asset, held});
  letOldestGo();
  return asset;
}

std::int64_t PassingAssets::Document::bytes() const {
  std::int64_t sum = 0;
  for (const auto& [id, copy] : copies) sum += copy.asset.asset.sizeBytes;
  return sum;
}

bool PassingAssets::Document::isRead() const {
  // A file with more than one shared owner counts as being read.
  return std::ranges::any_of(copies, [](const auto& entry) { return entry.second.file.use_count() > 1; });
}

void PassingAssets::letOldestGo() {
  // A document being read counts as used just now, whatever its last look.
  const auto lastUse = [this](const auto& entry) {
    return entry.second.isRead() ? look_ : entry.second.lastLook;
  };
  for (;;) {
    std::int64_t bytes = 0;
    for (const auto& [key, document] : documents_) bytes += document.bytes();
    if (bytes <= kMostBytes) return;
    const auto oldest = std::ranges::min_element(documents_, {}, lastUse);
    // If even the oldest is in use, nothing more can go and the total may stay above the limit.
    // Otherwise, with three documents of 8 MiB, one goes and the remaining 16 MiB fit exactly.
    if (lastUse(*oldest) == look_) return;
    documents_.erase(oldest);
  }
}

}  // namespace velmor
