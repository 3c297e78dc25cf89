#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "core/notifications.h"
#include "platform/transit_file.h"
#include "vault/readable_asset.h"

namespace velmor {

/// Sealed copies of what the vault has no room for, one of each asset, until their account ends. Beyond some
/// megabytes the documents go that were not asked for lately and that nobody is reading. Main loop only.
class PassingAssets {
 public:
  explicit PassingAssets(const MobileAccountCoordinator& accounts);

  /// To be called when somebody asks while nobody waits. What is asked for until the next time stays
  /// together: the page gets all addresses of a document first, and reads them afterwards.
  void beginLook() { ++look_; }
  /// The copy of an asset that is asked for now.
  std::optional<OfflineReadableAsset> find(const OfflineAccount& account, const ContentResource& resource,
                                           const std::string& assetId);
  /// Takes the asset's file, in place of an earlier copy.
  OfflineReadableAsset keep(OfflineReadableAsset asset, const ContentResource& resource, TransitFile file);

 private:
  struct Copy {
    OfflineReadableAsset asset;
    std::shared_ptr<const TransitFile> file;
  };
  /// One revision of it.
  struct Document {
    OfflineAccount account;
    std::map<std::string, Copy> copies;  // By asset id.
    std::uint64_t lastLook = 0;

    std::int64_t bytes() const;
    bool isRead() const;
  };

  void letOldestGo();

  std::uint64_t look_ = 0;
  std::map<std::string, Document> documents_;
  Observer accountChange_;
};

}  // namespace velmor
