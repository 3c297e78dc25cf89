/*
 * Reports on the vault as a whole and changes the choices that hold across it, such as the budget,
 * the download groups and what is fetched automatically. Reading opens the vault without naming an
 * account and returns copies. Changing begins with `openFor`, so it applies to the account the
 * caller means. Apart from the budget, a change edits the index in memory and hands an earlier
 * copy to `saveOrRestore` to go back to.
 */
#include <algorithm>
#include <ranges>

#include "core/notifications.h"
#include "vault/offline_vault.h"
#include "vault/references.h"

namespace velmor {
namespace {

// Copies the values out of the table, so that callers can sort them without touching the index.
template <class Table>
auto valuesOf(const Table& table) {
  const auto values = table | std::views::values;
  return std::vector<typename Table::mapped_type>(values.begin(), values.end());
}

}  // namespace

OfflineStatus OfflineVault::status() {
  open();
  OfflineStatus status{.usedBytes = totalUsedBytes() + asideBytes_,
                       .budgetBytes = index_.budget,
                       .jobs = valuesOf(index_.jobs),
                       .automaticDisabled = index_.automaticDisabled.value_or(std::set<std::string>())};
  for (const auto& [key, saved] : index_.resources) {
    // A resource that nobody refers to counts as cached, and one reference is enough to make it
    // pinned. The condition picks the counter that is raised.
    ++(saved.references.empty() ? status.cachedResources : status.pinnedResources);
  }
  // Single cached assets are added to the cached resources: two unreferenced resources and three
  // assets show as five.
  if (index_.cachedAssets) status.cachedResources += static_cast<std::int64_t>(index_.cachedAssets->size());
  if (index_.groups) status.groups = valuesOf(*index_.groups);
  std::ranges::sort(status.jobs, std::greater(), &OfflineJob::updatedAt);
  return status;
}

std::vector<SavedResource> OfflineVault::list() {
  open();
  auto saved = valuesOf(index_.resources);
  std::ranges::sort(saved, std::greater(), &SavedResource::savedAt);
  return saved;
}

OfflineStatus OfflineVault::setBudget(std::int64_t gigabytes, const OfflineAccount& account) {
  openFor(account);
  const auto& choices = VaultFolder::kBudgetChoices;
  // The choice is compared in whole gigabytes and refused before anything is stored.
  if (std::ranges::find(choices, gigabytes) == choices.end()) {
    throw OfflineError::configuration("Storage choices are 1, 2, 5, 10 and 20 GB.");
  }
  folder_.storeBudget(gigabytes * kGigabyte);
  index_.budget = gigabytes * kGigabyte;
  saveIndex();
  // No new bytes are asked for, so this only applies the new budget to what is there. The choice
  // is already saved, and a failure here does not take it back.
  attempt([&] { makeRoom(0); });
  notify(OfflineRoomMade{});
  return status();
}

std::vector<OfflineDownloadGroup> OfflineVault::allGroups() {
  open();
  return index_.groups ? valuesOf(*index_.groups) : std::vector<OfflineDownloadGroup>();
}

void OfflineVault::updateGroup(OfflineDownloadGroup group, const OfflineAccount& account) {
  openFor(account);
  OfflineIndex before = index_;
  if (!index_.groups) index_.groups.emplace();
  // Copied first, because the key must not refer into the group that is being moved from.
  const std::string id = group.id;
  index_.groups->insert_or_assign(id, std::move(group));
  saveOrRestore(std::move(before));
}

std::vector<std::string> OfflineVault::removeGroup(const std::string& id, const OfflineAccount& account) {
  openFor(account);
  OfflineIndex before = index_;
  const Released released = releaseGroup(index_, id);
  // The folders are handed to the save and not removed before it. Otherwise a failed save could
  // bring back an index that names folders already gone.
  saveOrRestore(std::move(before), released.directories);
  announce(released.jobs);
  notify(OfflineRoomMade{});
  return released.jobs;
}

// Only the exceptions are stored. A resource is automatic unless its scope key is in the set, and
// a missing set means that nothing was switched off.
bool OfflineVault::isAutomatic(const ContentResource& resource) {
  open();
  return !index_.automaticDisabled || !index_.automaticDisabled->contains(resource.scopeKey());
}

void OfflineVault::setAutomatic(bool enabled, const ContentResource& resource,
                                const OfflineAccount& account) {
  openFor(account);
  OfflineIndex before = index_;
  if (!index_.automaticDisabled) index_.automaticDisabled.emplace();
  // The set holds what is off, so switching on erases the key. Repeating a choice leaves the set
  // as it was.
  if (enabled) {
    index_.automaticDisabled->erase(resource.scopeKey());
  } else {
    index_.automaticDisabled->insert(resource.scopeKey());
  }
  saveOrRestore(std::move(before));
}

void OfflineVault::updateSubscriptions(const std::vector<ContentResource>& subscribed,
                                       const OfflineAccount& account) {
  openFor(account);
  OfflineIndex before = index_;
  // `emplace` replaces an earlier set, so ended subscriptions drop out: a and b followed by b and
  // c leaves b and c. An empty list leaves an empty set, which is not the same as none, since
  // `subscribedIn` takes a missing set as covering everything.
  auto& keys = index_.subscriptionKeys.emplace();
  for (const ContentResource& resource : subscribed) keys.insert(resource.scopeKey());
  // Needs the new keys in place, as it gets the index they were just put into.
  for (auto& [key, saved] : index_.resources) noteSubscribed(index_, saved);
  saveOrRestore(std::move(before));
}

}  // namespace velmor
