#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "core/clock.h"
#include "vault/content_manifest.h"

namespace velmor {

// All of these, and the records of content_manifest.h, lie in vaults that were written before a field was
// added. So a new field must be optional, or no vault opens any more.

/// A resource kept on this device.
struct SavedResource {
  ContentManifest manifest;
  std::string directory;  // of its sealed files, below the owner's folder
  std::int64_t encryptedBytes = 0;
  /// Who keeps it: captures, pages, groups, subscriptions, parent resources. With none it may be evicted.
  std::set<std::string> references;
  Clock::Date savedAt;  // When it was last the latest revision.
  Clock::Date accessedAt;
  bool cached = false;
  /// Whether a subscription that keeps it still exists.
  std::optional<bool> subscribed;
};

/// One download of a resource.
struct OfflineJob {
  enum class State { queued, downloading, paused, interrupted, cancelled, failed, complete };

  std::string id;
  ContentResource resource;
  std::string reference;
  bool cached = false;
  /// Absent until a second request joins the job; `reference` then no longer counts.
  std::optional<std::set<std::string>> references;
  State state = State::queued;
  std::int64_t completedAssets = 0;
  std::int64_t totalAssets = 0;
  std::int64_t completedBytes = 0;
  std::int64_t totalBytes = 0;
  std::optional<std::string> error;
  Clock::Date updatedAt;
};

constexpr auto namesOf(OfflineJob::State) {
  return std::array<std::string_view, 7>{"queued",    "downloading", "paused",  "interrupted",
                                         "cancelled", "failed",      "complete"};
}

/// One asset in the cache area.
struct CachedContentAsset {
  std::string resourceId;  // the resource's storage key
  std::string revision;
  ContentAsset asset;
  std::string file;  // below the owner's folder
  std::int64_t encryptedBytes = 0;
  Clock::Date accessedAt;
  std::string context;  // that the file was sealed with
};

/// One reply of the service's offline catalog, or its joined pages.
struct OfflineCatalog {
  struct Exclusion {
    std::string id;
    std::string title;
    std::string reason;
  };

  std::int64_t version = 1;
  std::vector<ContentResource> resources;
  std::vector<Exclusion> excluded;
  std::optional<std::string> nextCursor;
};

/// A download of many resources at once, such as all documents of a case.
struct OfflineDownloadGroup {
  std::string id;  // also the reference of its members
  ContentResource resource;
  std::vector<ContentResource> resources;
  std::vector<OfflineCatalog::Exclusion> excluded;
  bool discovering = false;
  std::optional<std::string> error;
  Clock::Date updatedAt;
};

/// Where an entry's sealed files lie, below the owner's folder.
inline const std::string& pathIn(const SavedResource& saved) { return saved.directory; }
inline const std::string& pathIn(const CachedContentAsset& cached) { return cached.file; }

/// Puts an entry in its place, and gives the files of the one that was there.
template <class Table>
std::optional<std::string> exchangeEntry(Table& table, const std::string& key,
                                         const typename Table::mapped_type& entry) {
  const auto earlier = table.find(key);
  std::optional<std::string> files;
  if (earlier != table.end()) files = pathIn(earlier->second);
  table.insert_or_assign(key, entry);
  return files;
}

constexpr std::int64_t kGigabyte = 1'073'741'824;

/// The whole offline state of one account. An absent table reads as empty.
struct OfflineIndex {
  std::int64_t version = 1;
  std::int64_t budget = kGigabyte;
  std::map<std::string, SavedResource> resources;  // by storage key
  std::map<std::string, OfflineJob> jobs;          // by id
  std::optional<std::map<std::string, CachedContentAsset>> cachedAssets;
  std::optional<std::map<std::string, OfflineDownloadGroup>> groups;  // by id
  std::optional<std::set<std::string>> automaticDisabled;             // scope keys
  /// Scope keys at the last synchronisation; before the first one everything counts as subscribed.
  std::optional<std::set<std::string>> subscriptionKeys;
};

struct OfflineStatus {
  std::int64_t usedBytes = 0;
  std::int64_t budgetBytes = 0;
  std::int64_t pinnedResources = 0;
  std::int64_t cachedResources = 0;
  std::vector<OfflineJob> jobs;  // newest change first
  std::vector<OfflineDownloadGroup> groups;
  std::set<std::string> automaticDisabled;  // scope keys
};

}  // namespace velmor
