#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "platform/transit_file.h"
#include "vault/content_manifest.h"
#include "vault/mobile_account_coordinator.h"

namespace velmor {

/// A sealed asset with all that `ChunkCipher::openSealedFile` needs to read it, away from the vault.
struct OfflineReadableAsset {
  OfflineAccount account;
  std::filesystem::path file;
  ContentAsset asset;
  std::string context;
  /// The file itself, where the vault doesn't keep it. Whoever reads it holds it meanwhile.
  std::weak_ptr<const TransitFile> passing;
};

/// What an asset's sealed file is bound to, however it came into the vault.
inline std::string assetContext(const OfflineAccount& account, const ContentResource& resource,
                                const std::string& assetId) {
  const char nul = '\0';
  return account.ownerId + nul + resource.storageKey() + nul + resource.revision.value_or("") + nul + assetId;
}

}  // namespace velmor
