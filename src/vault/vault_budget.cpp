#include <algorithm>

#include "vault/offline_vault.h"

namespace velmor {
namespace {

constexpr std::int64_t kSpareBytes = 33'554'432;  // left on the volume for the index and everybody else

bool isEvictable(const CachedContentAsset&) { return true; }
bool isEvictable(const SavedResource& saved) { return saved.cached && saved.references.empty(); }

/// Removes the least recently used entries until nothing is missing any more, and gives their files.
template <class Table>
std::vector<std::string> evictFrom(Table& table, std::int64_t& missing) {
  std::vector<typename Table::iterator> oldest;
  for (auto entry = table.begin(); entry != table.end(); ++entry) {
    if (isEvictable(entry->second)) oldest.push_back(entry);
  }
  std::ranges::sort(oldest, {}, [](const auto& entry) { return entry->second.accessedAt; });
  std::vector<std::string> files;
  for (const auto& entry : oldest) {
    if (missing <= 0) break;
    const auto inIndex = entry->first.size() + jsonText(entry->second, DateForm::seconds).size();
    missing -= entry->second.encryptedBytes + static_cast<std::int64_t>(inIndex);
    files.push_back(pathIn(entry->second));
    table.erase(entry);
  }
  return files;
}

}  // namespace

std::int64_t OfflineVault::usedBytes() const {
  std::int64_t bytes = 0;
  for (const auto& [key, saved] : index_.resources) bytes += saved.encryptedBytes;
  if (index_.cachedAssets) {
    for (const auto& [id, cached] : *index_.cachedAssets) bytes += cached.encryptedBytes;
  }
  return bytes;
}

std::int64_t OfflineVault::totalUsedBytes() const {
  return usedBytes() + folder_.indexBytes(*opened_) + folder_.otherAccountsBytes(*opened_);
}

std::int64_t OfflineVault::reservedBytes() const {
  std::int64_t bytes = 0;
  for (const auto& [id, reserved] : reservations_) bytes += reserved;
  return bytes;
}

void OfflineVault::makeRoom(std::int64_t bytes) {
  if (bytes < 0 || bytes > index_.budget) throw OfflineError::capacity();
  const auto missing = totalUsedBytes() + reservedBytes() + bytes - index_.budget;
  if (missing > 0 && evict(missing) > 0) throw OfflineError::capacity();

  const auto free = folder_.freeBytes();
  const auto needed = 2 * (bytes + reservedBytes()) + kSpareBytes;
  if (free && *free < static_cast<std::uint64_t>(needed)) throw OfflineError::capacity();
}

/// Gives how many bytes are still missing.
std::int64_t OfflineVault::evict(std::int64_t missing) {
  OfflineIndex before = index_;
  std::vector<std::string> unused;
  if (index_.cachedAssets) unused = evictFrom(*index_.cachedAssets, missing);
  std::ranges::move(evictFrom(index_.resources, missing), std::back_inserter(unused));
  if (unused.empty()) return missing;
  saveOrRestore(std::move(before));
  for (const auto& file : unused) folder_.removeUnused(folder_.pathOf(*opened_, file));
  return missing;
}

void OfflineVault::confirmReservation(const std::string& id, std::int64_t bytes) {
  const auto reservation = reservations_.extract(id);
  if (!reservation) throw OfflineError::cancelled();
  if (reservation.mapped() != bytes) throw OfflineError::corrupted();
  if (totalUsedBytes() + reservedBytes() + bytes > index_.budget) throw OfflineError::capacity();
}

}  // namespace velmor
