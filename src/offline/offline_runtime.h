#pragma once

#include <memory>
#include <string>
#include <vector>

#include "content/asset_cache.h"
#include "content/content_http.h"
#include "content/content_urls.h"
#include "core/clock.h"
#include "core/notifications.h"
#include "core/single_flight.h"
#include "core/task.h"
#include "core/worker.h"
#include "offline/download_groups.h"
#include "offline/download_jobs.h"
#include "offline/manifest_leases.h"
#include "offline/subscriptions.h"
#include "platform/network_state.h"
#include "vault/offline_vault.h"

namespace velmor {

/// Keeps the service's content on this device, and brings it to the page from here as far as it can. Every
/// operation belongs to the account it is given and fails with `OfflineError::accountChanged` when that ends;
/// those that are given none serve the current one, or throw `OfflineError::locked`. Main loop only.
class OfflineRuntime {
 public:
  struct Collaborators {
    Isolated<OfflineVault>& vault;
    const MobileAccountCoordinator& accounts;
    ContentHTTP& http;
    AssetCache& cache;
    ContentURLRegistry& urls;
    const NetworkState& network;
    Clock& clock;
  };

  explicit OfflineRuntime(const Collaborators& with);

  /// Takes up what the last run of the program, a lost network or a lack of room left unfinished. Does
  /// nothing without a network. May be called at any time, and happens by itself when there is more room.
  Task<> initialize();
  /// Forgets what belongs to an account that is no longer the current one. Ends when nothing is written for
  /// it any more. Happens by itself, but whoever removes its files waits for this first.
  Task<> reconcileAccount();

  // Downloads. They go on by themselves, two at a time; `OfflineJobChanged` tells of every step. What goes
  // wrong in them is told by their job and never fails these calls.

  /// Queues a download, or joins the one of the same resource. `reference` says who keeps the content; a
  /// `cached` one needs none, and may be evicted later.
  Task<OfflineJob> save(ContentResource resource, std::string reference, bool cached, OfflineAccount account);
  /// Starts the job over at once, unless it runs or is complete. Throws `OfflineError::notFound`.
  Task<OfflineJob> retry(std::string jobId, OfflineAccount account);
  /// The job once it neither waits nor runs. There is no time limit: cancel the task that waits.
  Task<OfflineJob> waitForJob(std::string jobId, OfflineAccount account);
  /// Throws `OfflineError::notFound`.
  Task<> cancel(std::string jobId, OfflineAccount account);
  /// Stops the downloads of jobs that the vault has ended, as `OfflineVault::removeReference` lists them.
  void cancelDownloads(const std::vector<std::string>& jobIds);

  // Whole cases

  /// Saves everything in a case, which must be a "caseIndex". Gives the group at once and finds out in the
  /// background what belongs to it; its record then tells how that ended. Saving it again tries again.
  Task<OfflineDownloadGroup> saveGroup(ContentResource resource, OfflineAccount account);
  /// What somebody else keeps too stays.
  Task<> removeGroup(std::string groupId, OfflineAccount account);

  // Subscriptions

  enum class Sync { ifDue, now };
  /// Saves what the user has subscribed to and stops downloading what no longer is. Does nothing while it
  /// already runs for the account, nor within a minute of the last time if it is done only `ifDue`.
  Task<> synchronizeSubscriptions(Sync when);
  /// Whether a subscribed resource is downloaded by itself. What is already saved stays.
  Task<> setAutomatic(bool enabled, ContentResource resource, OfflineAccount account);

  // Content for the page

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
  using Manifest = std::shared_ptr<const ContentManifest>;
  /// The latest manifest, fetched unless the one at hand lists the asset.
  Task<Manifest> manifestWith(std::string assetId, ContentResource resource, OfflineAccount account);
  Task<OfflineReadableAsset> latestAsset(Manifest manifest, ContentAsset asset, OfflineAccount account);
  Task<AssetCache::Fetched> fetch(ContentResource resource, ContentAsset asset, OfflineAccount account);

  Collaborators with_;
  ManifestLeases leases_;
  /// A long document has a long manifest, and many files that need it at once.
  SingleFlights<Manifest> manifests_;
  DownloadJobs jobs_;
  DownloadGroups groups_;
  Subscriptions subscriptions_;
  Observer accountChange_, roomMade_;
};

}  // namespace velmor
