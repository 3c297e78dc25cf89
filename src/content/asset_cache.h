#pragma once

#include <map>
#include <string>

#include "content/passing_assets.h"
#include "core/single_flight.h"
#include "core/task.h"
#include "core/turns.h"
#include "core/worker.h"
#include "platform/transit_file.h"
#include "vault/vault_intake.h"

namespace velmor {

/// Assets that the page only looks at: fetched once and kept in the vault until their room is needed, or
/// apart from it where it has none.
class AssetCache {
 public:
  struct Fetched {
    TransitFile file;
    ContentAsset asset;  // With the type and length that it turned out to have.
  };
  using Fetch = AsyncFunction<Fetched()>;

  AssetCache(Isolated<OfflineVault>& vault, const MobileAccountCoordinator& accounts)
      : vault_(vault), accounts_(accounts), intake_(vault, accounts), passing_(accounts) {}

  /// The copy of this revision, fetched unless an intact one is there. Callers that want the same asset,
  /// which needs only its id and role, share one fetching. That ends with the account.
  Task<OfflineReadableAsset> asset(ContentResource resource, ContentAsset asset, OfflineAccount account,
                                   Fetch fetch);

 private:
  Task<OfflineReadableAsset> obtain(ContentManifest manifest, ContentAsset asset, OfflineAccount account,
                                    Fetch fetch);

  Isolated<OfflineVault>& vault_;
  const MobileAccountCoordinator& accounts_;
  VaultIntake intake_;
  PassingAssets passing_;
  /// The page asks for all files of a long document at once, and on a slow line none would arrive in time. By
  /// the document and the role in it, so that neither others nor the file to save wait for all its pages.
  std::map<std::string, Turns> turns_;
  SingleFlights<OfflineReadableAsset> fetches_;
};

}  // namespace velmor
