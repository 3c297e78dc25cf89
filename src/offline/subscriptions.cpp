#include "offline/subscriptions.h"

#include <utility>
#include <vector>

#include "core/outcome.h"
#include "vault/references.h"

namespace velmor {
namespace {

using namespace std::chrono_literals;
constexpr auto kRest = 60s;

/// Cancels the downloads that only subscriptions want and whose scope `fits`. Gives the ids of their jobs.
template <class Fits>
std::vector<std::string> cancelDownloads(OfflineVault& vault, const OfflineAccount& account,
                                         const Fits& fits) {
  std::vector<std::string> ids;
  for (const auto& [id, job] : vault.jobs(account)) {
    if (isOwed(job) && isForSubscriptionsOnly(job) && fits(job.resource.scopeKey())) ids.push_back(id);
  }
  vault.updateJobs(ids, {.state = OfflineJob::State::cancelled}, account);
  return ids;
}

/// Notes what is subscribed now, and ends downloads of what no longer is.
std::vector<std::string> follow(OfflineVault& vault, const OfflineCatalog& catalog,
                                const OfflineAccount& account) {
  vault.updateSubscriptions(catalog.resources, account);
  std::set<std::string> scopes;
  for (const ContentResource& resource : catalog.resources) scopes.insert(resource.scopeKey());
  return cancelDownloads(vault, account, [&](const auto& scope) { return !scopes.contains(scope); });
}

std::vector<OfflineVault::DownloadRequest> requestsFor(OfflineVault& vault, const OfflineCatalog& catalog) {
  std::vector<OfflineVault::DownloadRequest> requests;
  for (ContentResource resource : catalog.resources) {
    if (!vault.isAutomatic(resource)) continue;
    resource.orderCoverage = "latest5";
    const auto reference = "subscription:" + resource.scopeKey();
    requests.push_back({std::move(resource), reference});
  }
  return requests;
}

}  // namespace

Task<> Subscriptions::synchronizeIfDue(OfflineAccount account) {
  const bool isDue =
      !last_ || last_->generation != account.generation || with_.clock.now() - last_->end >= kRest;
  if (isDue) co_await synchronize(std::move(account));
}

Task<> Subscriptions::synchronize(OfflineAccount account) {
  if (!running_.insert(account.generation).second) co_return;
  const auto end = co_await outcome(mirror(account));
  running_.erase(account.generation);
  end.value();
  last_ = {account.generation, with_.clock.now()};
}

Task<> Subscriptions::mirror(OfflineAccount account) {
  const auto catalog = co_await with_.http.fetchCatalog("subscriptions", {}, {}, account);
  std::vector<OfflineVault::DownloadRequest> requests;
  const auto over = co_await with_.vault.run([&](OfflineVault& vault) {
    requests = requestsFor(vault, *catalog);
    return follow(vault, *catalog, account);
  });
  with_.jobs.stop(over);
  co_await with_.jobs.save(std::move(requests), std::move(account), DownloadJobs::AskedBy::program);
}

Task<> Subscriptions::setAutomatic(bool enabled, ContentResource resource, OfflineAccount account) {
  const auto over = co_await with_.vault.run([&](OfflineVault& vault) {
    vault.setAutomatic(enabled, resource, account);
    if (enabled) return std::vector<std::string>();
    return cancelDownloads(vault, account,
                           [key = resource.scopeKey()](const auto& scope) { return scope == key; });
  });
  with_.jobs.stop(over);
  if (enabled) co_await synchronize(std::move(account));
}

}  // namespace velmor
