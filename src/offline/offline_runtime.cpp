#include "offline/offline_runtime.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "core/record_json.h"
#include "vault/while_current.h"

namespace velmor {
namespace {

/// The saved copy of this revision, if it has the asset and that is intact.
std::optional<OfflineReadableAsset> savedCopy(OfflineVault& vault, const ContentResource& resource,
                                              const std::string& assetId) {
  try {
    if (vault.manifest(resource).resource.revision != resource.revision) return std::nullopt;
    const auto saved = vault.readableAsset(resource, assetId);
    return vault.isWhole(saved.file, saved.asset) ? std::optional(saved) : std::nullopt;
  } catch (const OfflineError& failure) {
    const auto kind = failure.kind();
    if (kind != OfflineError::Kind::notFound && kind != OfflineError::Kind::corrupted) throw;
    return std::nullopt;
  }
}

/// None when the manifest does not list it.
const ContentAsset* assetIn(const ContentManifest& manifest, const std::string& assetId) {
  const auto asset = std::ranges::find(manifest.assets, assetId, &ContentAsset::id);
  return asset == manifest.assets.end() ? nullptr : &*asset;
}

ContentAsset requiredAsset(const ContentManifest& manifest, const std::optional<std::string>& revision,
                           const std::string& assetId) {
  if (revision && revision != manifest.resource.revision) {
    throw OfflineError::invalidManifest("The content changed. Refresh this view.");
  }
  const auto* asset = assetIn(manifest, assetId);
  if (!asset) throw OfflineError::notFound();
  return *asset;
}

}  // namespace

OfflineRuntime::OfflineRuntime(const Collaborators& with)
    : with_(with),
      leases_(with.clock),
      jobs_({.vault = with.vault,
             .accounts = with.accounts,
             .http = with.http,
             .network = with.network,
             .clock = with.clock}),
      groups_({.vault = with.vault,
               .accounts = with.accounts,
               .http = with.http,
               .jobs = jobs_,
               .clock = with.clock}),
      subscriptions_({.vault = with.vault,
                      .accounts = with.accounts,
                      .http = with.http,
                      .jobs = jobs_,
                      .clock = with.clock}) {
  accountChange_ = observe<MobileAccountChanged>(
      [this](const auto&) { spawn([this]() -> Task<> { co_await reconcileAccount(); }); });
  roomMade_ = observe<OfflineRoomMade>(
      [this](const auto&) { spawn([this]() -> Task<> { co_await outcome(initialize()); }); });
}

Task<> OfflineRuntime::initialize() {
  const auto account = with_.accounts.requireAccount();
  if (!with_.network.connected()) co_return;
  co_await jobs_.resume(account);
  co_await groups_.resume(account);
}

Task<> OfflineRuntime::reconcileAccount() {
  std::optional<std::string> generation;
  attempt([&] { generation = with_.accounts.requireAccount().generation; });
  leases_.keepOnly(generation);
  co_await jobs_.othersEnded();
  co_await with_.vault.run([](OfflineVault& vault) { vault.closeAccount(); });
}

Task<OfflineJob> OfflineRuntime::save(ContentResource resource, std::string reference, bool cached,
                                      OfflineAccount account) {
  const auto jobs = co_await jobs_.save({{std::move(resource), std::move(reference), cached}}, account);
  co_return jobs.front();
}
Task<OfflineJob> OfflineRuntime::retry(std::string jobId, OfflineAccount account) {
  co_return co_await jobs_.retry(std::move(jobId), std::move(account));
}
Task<OfflineJob> OfflineRuntime::waitForJob(std::string jobId, OfflineAccount account) {
  co_return co_await jobs_.waitFor(std::move(jobId), std::move(account));
}
Task<> OfflineRuntime::cancel(std::string jobId, OfflineAccount account) {
  co_await jobs_.cancel(std::move(jobId), std::move(account));
}
void OfflineRuntime::cancelDownloads(const std::vector<std::string>& jobIds) { jobs_.stop(jobIds); }

Task<OfflineDownloadGroup> OfflineRuntime::saveGroup(ContentResource resource, OfflineAccount account) {
  co_return co_await groups_.save(std::move(resource), std::move(account));
}
Task<> OfflineRuntime::removeGroup(std::string groupId, OfflineAccount account) {
  co_await groups_.remove(std::move(groupId), std::move(account));
}

Task<> OfflineRuntime::synchronizeSubscriptions(Sync when) {
  const auto account = with_.accounts.requireAccount();
  if (when == Sync::now) {
    co_await subscriptions_.synchronize(account);
  } else {
    co_await subscriptions_.synchronizeIfDue(account);
  }
}
Task<> OfflineRuntime::setAutomatic(bool enabled, ContentResource resource, OfflineAccount account) {
  co_await subscriptions_.setAutomatic(enabled, std::move(resource), std::move(account));
}

Task<std::shared_ptr<const ContentManifest>> OfflineRuntime::fetchManifest(ContentResource resource,
                                                                           OfflineAccount account) {
  const auto manifest = co_await with_.http.fetchManifest(std::move(resource), account);
  leases_.record(manifest, account.generation);
  co_return manifest;
}

Task<std::string> OfflineRuntime::resolveSavedAsset(ContentResource resource, std::string assetId,
                                                    OfflineAccount account) {
  with_.accounts.ensureCurrent(account);
  const auto saved =
      co_await with_.vault.run([&](OfflineVault& vault) { return vault.readableAsset(resource, assetId); });
  with_.accounts.ensureCurrent(account);
  co_return with_.urls.url(saved);
}

Task<std::string> OfflineRuntime::resolveAsset(ContentResource resource, std::string assetId,
                                               OfflineAccount account) {
  with_.accounts.ensureCurrent(account);
  const auto manifest = co_await manifestWith(assetId, resource, account);
  const auto readable =
      co_await latestAsset(manifest, requiredAsset(*manifest, resource.revision, assetId), account);
  with_.accounts.ensureCurrent(account);
  co_return with_.urls.url(readable);
}

Task<OfflineRuntime::Manifest> OfflineRuntime::manifestWith(std::string assetId, ContentResource resource,
                                                            OfflineAccount account) {
  // One that lists only the latest orders of a court matter says nothing of the others.
  auto leased = leases_.find(resource, account.generation);
  if (leased && assetIn(*leased, assetId)) co_return leased;
  co_return co_await manifests_.join(
      account.generation + encodeJSONObject(resource).dump(),
      [this, resource, account]() -> Task<Manifest> { co_return co_await fetchManifest(resource, account); });
}

Task<OfflineReadableAsset> OfflineRuntime::latestAsset(Manifest manifest, ContentAsset asset,
                                                       OfflineAccount account) {
  const ContentResource& resource = manifest->resource;
  const auto saved =
      co_await with_.vault.run([&](OfflineVault& vault) { return savedCopy(vault, resource, asset.id); });
  if (saved) co_return *saved;
  co_return co_await with_.cache.asset(resource, {.id = asset.id, .role = asset.role}, account,
                                       [this, resource, asset, account]() -> Task<AssetCache::Fetched> {
                                         co_return co_await fetch(resource, asset, account);
                                       });
}

/// The turn of a page can come after its link has ended. A manifest that was fetched since, for another page,
/// has a new one.
Task<AssetCache::Fetched> OfflineRuntime::fetch(ContentResource resource, ContentAsset asset,
                                                OfflineAccount account) {
  const auto latest = leases_.latest(resource, account.generation);
  if (const auto* known = latest ? assetIn(*latest, asset.id) : nullptr) asset = *known;
  auto file = co_await outcome(with_.http.downloadAsset(asset, account));
  if (ExpiredLink::is(file.failure())) {
    leases_.giveUp(latest);
    const auto revision = std::exchange(resource.revision, std::nullopt);
    const auto renewed = co_await manifestWith(asset.id, resource, account);
    asset = requiredAsset(*renewed, revision, asset.id);
    file = co_await outcome(with_.http.downloadAsset(asset, account));
  }
  co_return AssetCache::Fetched{std::move(file).value(), std::move(asset)};
}

}  // namespace velmor
