#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "vault/offline_index.h"

namespace velmor {

/// Joins the pages of one offline catalog and bounds what a faulty service could cost. Blocks: use it on a
/// worker, one call at a time. Failures are `OfflineError::invalidManifest`, `Json::exception` and
/// `std::system_error`.
class CatalogPages {
 public:
  using Whole = std::shared_ptr<const OfflineCatalog>;
  static constexpr std::uint64_t kLargestPage = 4'194'304;
  static constexpr auto kSource = "catalog";

  /// Takes the next page from its file and gives the cursor of the one after it, if there is one.
  std::optional<std::string> add(const std::filesystem::path& file);
  /// The whole catalog, once there was no further cursor.
  Whole joined() { return std::make_shared<const OfflineCatalog>(std::move(catalog_)); }

 private:
  OfflineCatalog catalog_;
  std::set<std::string> cursors_;
};

}  // namespace velmor
