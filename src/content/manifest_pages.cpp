/*
 * Builds one manifest out of page files. `add` parses and checks a page, appends its assets to the
 * first page's manifest and returns the cursor with which the caller gets the next; `joined` then
 * validates the whole and gives it away. Byte, asset and cursor counts run across all calls, and a
 * failed `add` may leave its share in them, so a page cannot simply be added again.
 */
#include "content/manifest_pages.h"

#include <iterator>
#include <utility>

#include "core/bytes.h"
#include "core/offline_error.h"
#include "core/record_json.h"
#include "platform/files.h"

namespace velmor {
namespace {

constexpr std::uint64_t kLargestManifest = 33'554'432;
constexpr std::size_t kMostAssets = 50'000;
constexpr std::size_t kMostCursors = 999;

void require(bool holds, const char* detail) {
  if (!holds) throw OfflineError::invalidManifest(detail);
}

}  // namespace

std::optional<std::string> ManifestPages::add(const std::filesystem::path& file) {
  const Bytes text = readFile(file, kLargestPage);
  bytes_ += text.size();
  require(bytes_ <= kLargestManifest, "The manifest exceeds the 32 MB descriptor limit.");
  auto page = fromJson<ContentManifest>(parseJson(textOf(text)));
  page.validate(ownerId_, false);
  require(page.resource.storageKey() == wanted_.storageKey(), "service returned another resource");

  const auto cursor = std::exchange(page.nextCursor, std::nullopt);
  if (!manifest_) {
    manifest_ = std::move(page);
  } else {
    require(page.resource == manifest_->resource, "the revision changed during pagination");
    std::ranges::move(page.assets, std::back_inserter(manifest_->assets));
  }
  // The page's own cursor is not yet in the set here: page 1,000 sees 999 and passes, page 1,001
  // sees 1,000 and fails.
  require(manifest_->assets.size() <= kMostAssets && cursors_.size() <= kMostCursors,
          "too many assets or pages");
  // A cursor seen before would lead round in a circle, so a failed insertion ends the paging.
  require(!cursor || cursors_.insert(*cursor).second, "pagination cursor repeated");
  return cursor;
}

// Needs at least one added page and works once, since the manifest is moved out.
ManifestPages::Whole ManifestPages::joined() {
  manifest_->validate(ownerId_, manifest_->resource.processingStatus == "ready");
  return std::make_shared<const ContentManifest>(std::move(*manifest_));
}

}  // namespace velmor
