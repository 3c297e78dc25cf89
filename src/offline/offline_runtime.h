#pragma once

#include <memory>
#include <string>

#include "content/asset_cache.h"
#include "content/content_http.h"
#include "content/content_urls.h"
#include "core/clock.h"
#include "core/notifications.h"
#include "core/task.h"
#include "core/worker.h"
#include "offline/manifest_leases.h"
#include "vault/offline_vault.h"

namespace velmor {

/// Brings the service's content to the page, from this device as far as it is here. Every operation belongs
/// to the account it is given and fails with `OfflineError::accountChanged` when that ends. Main loop only.
class OfflineRuntime {
 public:
  struct Collaborators {
    Isolated<OfflineVault>& vault;
    const MobileAccountCoordinator& accounts;
    ContentHTTP& http;
    AssetCache& cache;
    ContentURLRegistry& urls;
    Clock& clock;
  };

  explicit OfflineRuntime(const Collaborators& with);

  /// The resource's manifest as the service has it now.
  Task<std::shared_ptr<const ContentManifest>> fetchManifest(ContentResource resource,
                                                             OfflineAccount account);

  /// An address under which the page reads the saved asset, without the network.
  Task<std::string> resolveSavedAsset(ContentResource resource, std::string assetId, OfflineAccount account);
  /// The same for an asset as the service has it now, downloaded unless an intact copy of that revision is
  /// here. Throws `OfflineError::invalidManifest` when the resource names a revision that is no longer the
  /// latest.
  Task<std::string> resolveAsset(ContentResource resource, std::string assetId, OfflineAccount account);

 private:
  /// Forgets what belongs to an account that is no longer the current one.
  Task<> reconcileAccount();
  Task<std::shared_ptr<const ContentManifest>> currentManifest(ContentResource resource,
                                                               OfflineAccount account);
  Task<OfflineReadableAsset> latestAsset(std::shared_ptr<const ContentManifest> manifest, ContentAsset asset,
                                         OfflineAccount account);

  Collaborators with_;
  ManifestLeases leases_;
  Observer accountChange_;
};

}  // namespace velmor
