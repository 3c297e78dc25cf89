#include "offline/download_groups.h"

#include <algorithm>
#include <utility>

#include "core/end_of.h"
#include "core/offline_error.h"
#include "vault/while_current.h"

namespace velmor {
namespace {

constexpr auto kFailed = "Case discovery could not finish. Retry when connected.";
constexpr auto kTriedAgain = "The documents of this case could not be found yet. It is tried again.";

}  // namespace

Task<OfflineDownloadGroup> DownloadGroups::save(ContentResource resource, OfflineAccount account) {
  if (resource.kind != "caseIndex") {
    throw OfflineError::invalidManifest("only cases support grouped downloads");
  }
  const auto turn = co_await turns_.next();
  const std::string id = "case:" + resource.storageKey();
  if (isDiscovering(id, account)) {
    const auto groups = co_await with_.vault.run([](OfflineVault& vault) { return vault.allGroups(); });
    with_.accounts.ensureCurrent(account);
    const auto stored = std::ranges::find(groups, id, &OfflineDownloadGroup::id);
    // One that failed before may sleep for long, and one that hears nothing may wait as long.
    const bool isFresh =
        stored != groups.end() && with_.clock.date() - stored->updatedAt < std::chrono::seconds(5);
    if (isFresh && stored->discovering && !stored->error) co_return *stored;
    co_await stopDiscovering(id, account);
  }
  const OfflineDownloadGroup group{
      .id = id, .resource = std::move(resource), .discovering = true, .updatedAt = with_.clock.date()};
  co_await with_.vault.run([&](OfflineVault& vault) { vault.updateGroup(group, account); });
  start(group, AskedBy::person, account);
  co_return group;
}

void DownloadGroups::start(const OfflineDownloadGroup& group, AskedBy who, const OfflineAccount& account) {
  discovery_.insert_or_assign(account.generation + group.id, spawn([=, this]() -> Task<> {
                                co_await whileCurrent(with_.accounts, account, discover(group, who, account));
                              }));
}

bool DownloadGroups::isDiscovering(const std::string& groupId, const OfflineAccount& account) {
  std::erase_if(discovery_, [](const auto& entry) { return entry.second.ended(); });
  return discovery_.contains(account.generation + groupId);
}

Task<> DownloadGroups::stopDiscovering(std::string groupId, OfflineAccount account) {
  if (!isDiscovering(groupId, account)) co_return;
  auto discovery = discovery_.at(account.generation + groupId);
  discovery.cancel();
  co_await endOf(discovery);
}

Task<> DownloadGroups::discover(OfflineDownloadGroup group, AskedBy who, OfflineAccount account) {
  DownloadPause pauses;
  auto saved = co_await outcome(saveContents(group, who, account));
  while (const auto pause = pauses.after(downloadEndOf(saved.failure()))) {
    if (group.error != kTriedAgain) {
      group.error = kTriedAgain;
      co_await with_.vault.run([&](OfflineVault& vault) { vault.updateGroup(group, account); });
    }
    co_await with_.clock.sleep(*pause);
    saved = co_await outcome(saveContents(group, who, account));
  }
  // Whoever cancels this removes the group, or quits and leaves it to the next start.
  co_await stopIfCancelled();
  group.discovering = false;
  group.error.reset();
  if (saved.succeeded()) {
    group.updatedAt = with_.clock.date();
  } else {
    group.error = kFailed;
  }
  co_await with_.vault.run([&](OfflineVault& vault) { vault.updateGroup(group, account); });
}

Task<> DownloadGroups::saveContents(OfflineDownloadGroup& group, AskedBy who, OfflineAccount account) {
  const auto& place = group.resource;
  const auto catalog = co_await with_.http.fetchCatalog("case", place.id, place.workspaceId, account);
  group.resources = catalog->resources;
  group.excluded = catalog->excluded;
  std::vector<OfflineVault::DownloadRequest> requests;
  for (ContentResource resource : catalog->resources) {
    if (resource.kind == "courtMatter") resource.orderCoverage = "all";
    requests.push_back({std::move(resource), group.id});
  }
  co_await with_.jobs.save(std::move(requests), std::move(account), who);
}

Task<> DownloadGroups::remove(std::string groupId, OfflineAccount account) {
  const auto turn = co_await turns_.next();
  with_.accounts.ensureCurrent(account);
  co_await stopDiscovering(groupId, account);
  const auto jobs =
      co_await with_.vault.run([&](OfflineVault& vault) { return vault.removeGroup(groupId, account); });
  with_.jobs.stop(jobs);
}

Task<> DownloadGroups::resume(OfflineAccount account) {
  const auto turn = co_await turns_.next();
  const auto groups = co_await with_.vault.run([](OfflineVault& vault) { return vault.allGroups(); });
  with_.accounts.ensureCurrent(account);
  for (const OfflineDownloadGroup& group : groups) {
    if (group.discovering && !isDiscovering(group.id, account)) start(group, AskedBy::program, account);
  }
}

}  // namespace velmor
