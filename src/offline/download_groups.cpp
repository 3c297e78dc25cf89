#include "offline/download_groups.h"

#include <algorithm>
#include <utility>

#include "core/end_of.h"
#include "core/offline_error.h"
#include "vault/while_current.h"

namespace velmor {

Task<OfflineDownloadGroup> DownloadGroups::save(ContentResource resource, OfflineAccount account) {
  if (resource.kind != "caseIndex") {
    throw OfflineError::invalidManifest("only cases support grouped downloads");
  }
  const auto turn = co_await turns_.next();
  std::erase_if(discovery_, [](const auto& entry) { return entry.second.ended(); });
  const std::string id = "case:" + resource.storageKey();
  const std::string key = account.generation + id;
  if (discovery_.contains(key)) {
    const auto groups = co_await with_.vault.run([](OfflineVault& vault) { return vault.allGroups(); });
    with_.accounts.ensureCurrent(account);
    const auto stored = std::ranges::find(groups, id, &OfflineDownloadGroup::id);
    if (stored != groups.end() && stored->discovering) co_return *stored;
  }
  const OfflineDownloadGroup group{
      .id = id, .resource = std::move(resource), .discovering = true, .updatedAt = with_.clock.date()};
  co_await with_.vault.run([&](OfflineVault& vault) { vault.updateGroup(group, account); });
  discovery_.insert_or_assign(key, spawn([this, group, account]() -> Task<> {
                                co_await whileCurrent(with_.accounts, account, discover(group, account));
                              }));
  co_return group;
}

Task<> DownloadGroups::discover(OfflineDownloadGroup group, OfflineAccount account) {
  DownloadPause pauses;
  auto saved = co_await outcome(saveContents(group, account));
  while (const auto pause = pauses.after(downloadEndOf(saved.failure()))) {
    co_await with_.clock.sleep(*pause);
    saved = co_await outcome(saveContents(group, account));
  }
  // Whoever cancels this removes the group, or quits and leaves it to the next start.
  co_await stopIfCancelled();
  group.discovering = false;
  if (saved.succeeded()) {
    group.updatedAt = with_.clock.date();
  } else {
    group.error = "Case discovery could not finish. Retry when connected.";
  }
  co_await with_.vault.run([&](OfflineVault& vault) { vault.updateGroup(group, account); });
}

Task<> DownloadGroups::saveContents(OfflineDownloadGroup& group, OfflineAccount account) {
  const auto& place = group.resource;
  const auto catalog = co_await with_.http.fetchCatalog("case", place.id, place.workspaceId, account);
  group.resources = catalog->resources;
  group.excluded = catalog->excluded;
  std::vector<OfflineVault::DownloadRequest> requests;
  for (ContentResource resource : catalog->resources) {
    if (resource.kind == "courtMatter") resource.orderCoverage = "all";
    requests.push_back({std::move(resource), group.id});
  }
  co_await with_.jobs.save(std::move(requests), std::move(account));
}

Task<> DownloadGroups::remove(std::string groupId, OfflineAccount account) {
  const auto turn = co_await turns_.next();
  with_.accounts.ensureCurrent(account);
  const auto found = discovery_.find(account.generation + groupId);
  if (found != discovery_.end()) {
    found->second.cancel();
    co_await endOf(found->second);
  }
  const auto jobs =
      co_await with_.vault.run([&](OfflineVault& vault) { return vault.removeGroup(groupId, account); });
  with_.jobs.stop(jobs);
}

Task<> DownloadGroups::resume(OfflineAccount account) {
  const auto groups = co_await with_.vault.run([](OfflineVault& vault) { return vault.allGroups(); });
  for (const OfflineDownloadGroup& group : groups) {
    if (group.discovering) co_await outcome(save(group.resource, account));
  }
}

}  // namespace velmor
