#pragma once

#include <gio/gio.h>

#include <memory>

#include "core/bytes.h"
#include "core/task.h"
#include "core/worker.h"
#include "platform/gobject.h"
#include "vault/offline_vault.h"

namespace velmor {

/// Opens stored assets, each for as long as its account is the current one. Contents without the recorded
/// length and digest fail with `OfflineError::corrupted`, and the vault then gives that file to nobody any
/// more; one that the disk doesn't give fails with `std::system_error`, and then another copy is preferred.
class AssetOpener {
 public:
  AssetOpener(Isolated<OfflineVault>& vault, const MobileAccountCoordinator& accounts)
      : vault_(vault), accounts_(accounts) {}

  /// The contents, decrypted as they are read. Only the end of the stream tells that they were right.
  Ref<GInputStream> stream(const OfflineReadableAsset& asset) const;
  Task<std::shared_ptr<const Bytes>> read(OfflineReadableAsset asset) const;

 private:
  class Reader;
  using Mark = void (OfflineVault::*)(const OfflineReadableAsset&);
  void report(const OfflineReadableAsset& asset, Mark mark) const;

  Isolated<OfflineVault>& vault_;
  const MobileAccountCoordinator& accounts_;
};

}  // namespace velmor
