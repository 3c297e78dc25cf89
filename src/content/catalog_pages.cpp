#include "content/catalog_pages.h"

#include <algorithm>
#include <iterator>

#include "core/bytes.h"
#include "core/offline_error.h"
#include "core/record_json.h"
#include "platform/files.h"

namespace velmor {
namespace {

constexpr std::size_t kMostEntries = 50'000;
constexpr std::size_t kMostCursors = 999;

void require(bool holds, const char* detail) {
  if (!holds) throw OfflineError::invalidManifest(detail);
}

}  // namespace

std::optional<std::string> CatalogPages::add(const std::filesystem::path& file) {
  auto page = fromJson<OfflineCatalog>(parseJson(textOf(readFile(file, kLargestPage))));
  require(page.version == 1, "catalog version");
  for (const ContentResource& resource : page.resources) resource.validate();

  std::ranges::move(page.resources, std::back_inserter(catalog_.resources));
  std::ranges::move(page.excluded, std::back_inserter(catalog_.excluded));
  require(catalog_.resources.size() <= kMostEntries && catalog_.excluded.size() <= kMostEntries &&
              cursors_.size() <= kMostCursors,
          "catalog limit");
  require(!page.nextCursor || cursors_.insert(*page.nextCursor).second, "repeated catalog cursor");
  return page.nextCursor;
}

}  // namespace velmor
