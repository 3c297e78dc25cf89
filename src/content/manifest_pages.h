#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "vault/content_manifest.h"

namespace velmor {

/// Joins the pages of one manifest and bounds what a faulty service could cost. Blocks: use it on a worker,
/// one call at a time. Failures are `OfflineError::invalidManifest`, `Json::exception` and
/// `std::system_error`.
class ManifestPages {
 public:
  using Whole = std::shared_ptr<const ContentManifest>;
  static constexpr std::uint64_t kLargestPage = 8'388'608;
  static constexpr auto kSource = "service";

  ManifestPages(ContentResource wanted, std::string ownerId)
      : wanted_(std::move(wanted)), ownerId_(std::move(ownerId)) {}

  /// Takes the next page from its file and gives the cursor of the one after it, if there is one.
  std::optional<std::string> add(const std::filesystem::path& file);
  /// The whole manifest, once there was no further cursor.
  Whole joined();

 private:
  ContentResource wanted_;
  std::string ownerId_;
  std::optional<ContentManifest> manifest_;
  std::uint64_t bytes_ = 0;
  std::set<std::string> cursors_;
};

}  // namespace velmor
