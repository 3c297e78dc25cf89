#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "platform/files.h"
#include "vault/mobile_account_coordinator.h"
#include "vault/offline_index.h"

namespace velmor {

/// The vault's files: where they lie and how they reach the disk. FORMAT.md describes them. It serves
/// whichever account it is given, but an index only after `loadIndex`. Paths inside an owner's folder are
/// relative to it.
class VaultFolder {
 public:
  VaultFolder(std::filesystem::path root, Files& files) : root_(std::move(root)), files_(files) {}

  std::filesystem::path folderOf(const OfflineAccount& account) const {
    return root_ / account.directoryName();
  }
  std::filesystem::path pathOf(const OfflineAccount& account, const std::string& relative) const {
    return folderOf(account) / relative;
  }

  /// In gigabytes.
  static constexpr std::array<std::int64_t, 5> kBudgetChoices = {1, 2, 5, 10, 20};
  /// The storage budget of the whole device, in bytes; the smallest choice when none was stored.
  std::int64_t loadBudget() const;
  void storeBudget(std::int64_t bytes);

  /// The account's index; the one before it when it is damaged; a new one when it certainly has none and
  /// keeps no files. When another key sealed the owner's folder, it changes places with the one set aside
  /// that opens; when none does, it is set aside too, and the account starts anew. A newer program's index,
  /// or one that cannot be read, fails with `OfflineError::corrupted` or `std::system_error` and stays as it
  /// is.
  OfflineIndex loadIndex(const OfflineAccount& account);
  static constexpr std::int64_t kLargestIndex = 33'554'432;  // 32 MiB; a larger one cannot be read again
  /// Leaves out the queries of links: they are signatures, which expire, and would make up most of it. Throws
  /// `OfflineError::invalidManifest` for an index with text that is not UTF-8.
  Bytes sealIndex(const OfflineAccount& account, OfflineIndex index) const;
  /// The one before it stays beside it if the file system has hard links. Fails as for a missing file when
  /// `holdsAnother`.
  void storeIndex(const OfflineAccount& account, ByteView sealed);
  /// Whether the account has another index than the one that was loaded or stored last, or none any more: the
  /// folder was away, as home folders on servers and outside disks are at times, or has come back. Throws
  /// when it can't tell.
  bool holdsAnother(const OfflineAccount& account) const;
  /// Puts the index in the place of the one before it, which leaves room for the next on a full disk. Until
  /// that is stored, whatever has no files any more counts as removed.
  void retireIndex(const OfflineAccount& account) noexcept;
  /// Takes out of an index what was removed after it was saved, unless the account `holdsAnother`.
  void dropMissing(const OfflineAccount& account, OfflineIndex& index) const;
  std::int64_t indexBytes(const OfflineAccount& account) const;
  /// What all other owners' folders hold.
  std::int64_t otherAccountsBytes(const OfflineAccount& account) const;
  /// What was set aside, of all owners.
  std::int64_t asideBytes() const;
  std::optional<std::uint64_t> freeBytes() const { return files_.freeBytes(root_); }

  /// With its missing parents, and left out of backups.
  void createFolder(const std::filesystem::path& path);
  void createEmptyFolder(const std::filesystem::path& path);
  /// Returns when the names of a file, or of a folder and all in it, are on disk up to the root.
  void settle(const std::filesystem::path& path);
  void move(const std::filesystem::path& from, const std::filesystem::path& to) { files_.rename(from, to); }
  /// For files that the index no longer names: what cannot be removed now, the next sweep removes.
  void removeUnused(const std::filesystem::path& path) noexcept;

  /// Removes the files that the index does not name, unless the account `holdsAnother`. Never fails.
  void sweepOrphans(const OfflineAccount& account, const OfflineIndex& index) noexcept;

  /// Sets an owner's folder, which does not open, aside, where `loadIndex` finds it once the key is back.
  void putAside(const std::string& directoryName);
  /// With what was set aside.
  void removeOwner(const std::string& directoryName);

 private:
  std::optional<OfflineIndex> readIndex(const std::filesystem::path& folder, const OfflineAccount& account);
  std::optional<Bytes> openIndex(const std::filesystem::path& file, const OfflineAccount& account,
                                 bool& isUnreadable);
  std::vector<std::filesystem::path> foldersAside(const std::string& directoryName) const;

  std::filesystem::path root_;
  Files& files_;
  /// The nonce of the index that was loaded or stored last, empty for none. After a failure to store the next
  /// one nobody knows which of them is on disk.
  std::set<Bytes> latest_;
};

}  // namespace velmor
