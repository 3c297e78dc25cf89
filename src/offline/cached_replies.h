#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "content/asset_opener.h"
#include "core/task.h"
#include "core/worker.h"
#include "vault/offline_vault.h"
#include "vault/vault_intake.h"

namespace velmor {

/// Answers of the service to the page, sealed on this device so that the same view can be shown without a
/// network. They go when their room is needed. `ContentGETCache` says which may be kept; the others are
/// refused with its failures. Main loop only.
class CachedReplies {
 public:
  struct Reply {
    std::string mimeType;
    std::string bodyBase64;
  };

  struct Collaborators {
    Isolated<OfflineVault>& vault;
    const MobileAccountCoordinator& accounts;
    const AssetOpener& assets;
    std::filesystem::path transitFolder;
  };

  explicit CachedReplies(Collaborators with) : with_(std::move(with)), intake_(with_.vault, with_.accounts) {}

  /// Keeps the answer to a GET of the URL, in place of an earlier one.
  Task<> cacheResponse(std::string url, Reply reply, OfflineAccount account);
  /// The latest one, or none.
  Task<std::optional<Reply>> getCachedResponse(std::string url, OfflineAccount account);

 private:
  Task<std::optional<Reply>> find(std::string url);

  Collaborators with_;
  VaultIntake intake_;
};

}  // namespace velmor
