#include <algorithm>

#include "vault/offline_vault.h"

namespace velmor {
namespace {

constexpr std::int64_t kSpareBytes = 33'554'432;  // left on the volume for the index and everybody else
/// Evicted beyond what is missing, so that in a full vault not every page that is read evicts another.
constexpr std::int64_t kAhead = 8'388'608;
/// Such as a key that the page keeps. Its loss would be felt, and the room that it leaves would not.
constexpr std::int64_t kTooSmall = 256;

bool isEvictable(const CachedContentAsset&) { return true; }
bool isEvictable(const SavedResource& saved) { return saved.cached && saved.references.empty(); }

bool isPartOf(const std::string& incoming, const SavedResource& saved) { return saved.directory == incoming; }
bool isPartOf(const std::string& incoming, const CachedContentAsset& cached) {
  return !incoming.empty() && (cached.file == incoming || cached.context.starts_with(incoming));
}

template <class Entry>
std::int64_t bytesInIndex(const Entry& entry) {
  return static_cast<std::int64_t>(entry.first.size() + jsonText(entry.second, DateForm::seconds).size());
}

enum class Room { onDisk, inIndex };

/// Removes the least recently used entries until nothing is missing any more, and gives their files. What is
/// `incoming` stays: a path, or what the contexts of a document's pages begin with.
template <class Table>
std::vector<std::string> evictFrom(Table& table, std::int64_t& missing, Room room,
                                   const std::string& incoming) {
  std::vector<typename Table::iterator> oldest;
  for (auto entry = table.begin(); entry != table.end(); ++entry) {
    if (room == Room::onDisk && entry->second.encryptedBytes <= kTooSmall) continue;
    if (isEvictable(entry->second) && !isPartOf(incoming, entry->second)) oldest.push_back(entry);
  }
  std::ranges::sort(oldest, {}, [](const auto& entry) { return entry->second.accessedAt; });
  std::vector<std::string> files;
  for (const auto& entry : oldest) {
    if (missing <= 0) break;
    missing -= room == Room::inIndex ? bytesInIndex(*entry) : entry->second.encryptedBytes;
    files.push_back(pathIn(entry->second));
    table.erase(entry);
  }
  return files;
}

/// The same for cached assets, and then for saved resources that nobody keeps.
std::vector<std::string> evict(OfflineIndex& index, std::int64_t& missing, Room room,
                               const std::string& incoming = {}) {
  std::vector<std::string> files;
  if (index.cachedAssets) files = evictFrom(*index.cachedAssets, missing, room, incoming);
  std::ranges::move(evictFrom(index.resources, missing, room, incoming), std::back_inserter(files));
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
  return usedBytes() + folder_.indexBytes(*opened_) + otherAccountsBytes_;
}

std::int64_t OfflineVault::reservedBytes() const {
  std::int64_t bytes = 0;
  for (const auto& [id, reserved] : reservations_) bytes += reserved;
  return bytes;
}

void OfflineVault::makeRoom(std::int64_t bytes, const std::string& incoming) {
  if (bytes < 0 || bytes > index_.budget) throw OfflineError::capacity();
  auto missing = totalUsedBytes() + reservedBytes() + bytes - index_.budget;
  const auto free = folder_.freeBytes();
  auto missingOnVolume =
      free ? 2 * (bytes + reservedBytes()) + kSpareBytes - static_cast<std::int64_t>(*free) : 0;

  std::optional<OfflineIndex> before;
  std::vector<std::string> released;
  if (missing > 0) {
    before = index_;
    missingOnVolume -= usedBytes();
    missing += kAhead;
    released = evict(index_, missing, Room::onDisk, incoming);
    missing -= kAhead;
    missingOnVolume += usedBytes();
  }
  if (bytes > 0 && std::max(missing, missingOnVolume) > 0) {
    // Nothing is given up for a file that would not fit all the same.
    if (before) index_ = std::move(*before);
    throw missing > 0 ? OfflineError::capacity() : OfflineError::diskFull();
  }
  if (!released.empty()) saveOrRestore(std::move(*before), std::move(released));
}

Bytes OfflineVault::sealIndex(std::vector<std::string>& released, const std::string& incoming) {
  for (;;) {
    Bytes sealed = folder_.sealIndex(*opened_, index_);
    const auto size = static_cast<std::int64_t>(sealed.size());
    std::vector<std::string> evicted;
    if (size > VaultFolder::kLargestIndex) {
      // Far enough down that the next saves need not evict again.
      auto missing = size - VaultFolder::kLargestIndex / 8 * 7;
      evicted = evict(index_, missing, Room::inIndex, incoming);
    } else {
      const auto used = usedBytes() + size + otherAccountsBytes_ + reservedBytes();
      if (incoming.empty() || used <= index_.budget) return sealed;
      auto missing = used - index_.budget + kAhead;
      evicted = evict(index_, missing, Room::onDisk, incoming);
    }
    if (evicted.empty()) throw OfflineError::capacity();
    std::ranges::move(evicted, std::back_inserter(released));
  }
}

void OfflineVault::confirmReservation(const std::string& id, std::int64_t bytes) {
  const auto reservation = reservations_.extract(id);
  if (!reservation) throw OfflineError::cancelled();
  if (reservation.mapped() != bytes) throw OfflineError::corrupted();
}

}  // namespace velmor
