#pragma once

#include <filesystem>
#include <map>
#include <string>

#include "core/spawn.h"
#include "core/worker.h"
#include "vault/offline_vault.h"

namespace velmor {

/// Brings whole files into the vault. Their bytes are reserved first and sealed beside it on a worker thread,
/// so it goes on serving other calls. Cancelling the task, or a change of account, ends the sealing within
/// one chunk. The source files stay the caller's.
class VaultIntake {
 public:
  VaultIntake(Isolated<OfflineVault>& vault, const MobileAccountCoordinator& accounts,
              Files& files = Files::system())
      : vault_(vault), accounts_(accounts), files_(files) {}

  /// Brings one downloaded file into a running download, and gives the bytes of its sealed file.
  Task<std::int64_t> sealAsset(OfflineVault::Staging staging, ContentAsset asset,
                               std::filesystem::path source);

  /// Saves what was made on this device like a finished download. `files` holds the plaintext of every asset
  /// of the manifest, by its id. While a capture of a resource runs, another one of it is refused with
  /// `OfflineError::cancelled`.
  Task<SavedResource> saveLocalCapture(ContentManifest manifest,
                                       std::map<std::string, std::filesystem::path> files,
                                       OfflineAccount account);

  /// Keeps one asset until its room is needed. It can be read at once, but the index on disk names it only a
  /// moment later, together with others, so a crash may lose it. This object must last that long.
  Task<OfflineReadableAsset> storeCachedAsset(ContentManifest manifest, ContentAsset asset,
                                              std::filesystem::path source, OfflineAccount account);

 private:
  ChunkCipher::Check whileCurrent(OfflineAccount account, std::stop_token stop) const;

  Isolated<OfflineVault>& vault_;
  const MobileAccountCoordinator& accounts_;
  Files& files_;
  Held<> saving_;
};

}  // namespace velmor
