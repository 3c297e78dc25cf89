#include "offline/download_groups.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "core/end_of.h"
#include "core/offline_error.h"
#include "platform/within_capacity.h"
#include "vault/while_current.h"

namespace velmor {
namespace {

constexpr auto kFailed = "Case discovery could not finish. ";
constexpr auto kTriedAgain = "What belongs to this case could not be looked up yet. It is tried again.";

std::optional<OfflineDownloadGroup> groupIn(OfflineVault& vault, const std::string& id) {
  const auto groups = vault.allGroups();
  const auto found = std::ranges::find(groups, id, &OfflineDownloadGroup::id);
  return found == groups.end() ? std::nullopt : std::optional(*found);
}

}  // namespace

Task<OfflineDownloadGroup> DownloadGroups::save(ContentResource resource, OfflineAccount account) {
  if (resource.kind != "caseIndex") {
    throw OfflineError::invalidManifest("only cases support grouped downloads");
  }
  const auto turn = co_await turns_.next();
  const std::string id = "case:" + resource.storageKey();
  if (isDiscovering(id, account)) {
    const auto stored = co_await with_.vault.run([&](OfflineVault& vault) { return groupIn(vault, id); });
    with_.accounts.ensureCurrent(account);
    // One that failed before may sleep for long, and one that hears nothing may wait as long.
    const bool isFresh = stored && with_.clock.date() - stored->updatedAt < std::chrono::seconds(5);
    if (isFresh && stored->discovering && !stored->error) co_return *stored;
    co_await stopDiscovering(id, account);
  }
  const auto group = co_await with_.vault.run([&](OfflineVault& vault) {
    // What was known to belong to it stays listed until the service says what does now.
    auto known = groupIn(vault, id).value_or(OfflineDownloadGroup{.id = id});
    known.resource = resource;
    known.discovering = true;
    known.error.reset();
    known.updatedAt = with_.clock.date();
    vault.updateGroup(known, account);
    return known;
  });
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
  std::exception_ptr failure;
  for (;;) {
    failure = (co_await outcome(withinCapacity(saveContents(group, who, account)))).failure();
    const auto end = downloadEndOf(failure);
    const auto pause = pauses.after(end);
    if (!pause) break;
    const auto error = end == DownloadEnd::noRoom ? userText(failure, kTriedAgain) : kTriedAgain;
    if (group.error != error) {
      group.error = error;
      // Nobody can be told on a full disk, but it may be cleared.
      co_await outcome(with_.vault.run([&](OfflineVault& vault) { vault.updateGroup(group, account); }));
    }
    co_await with_.clock.sleep(*pause);
  }
  // Whoever cancels this removes the group, or quits and leaves it to the next start.
  co_await stopIfCancelled();
  group.discovering = false;
  group.error.reset();
  if (failure) {
    group.error = kFailed + userText(failure, "Try again later.");
  } else {
    group.updatedAt = with_.clock.date();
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
