#include "vault/vault_folder.h"

#include <algorithm>
#include <set>
#include <vector>

#include "core/dates.h"
#include "core/identifiers.h"
#include "vault/chunk_cipher.h"

namespace velmor {
namespace {

namespace fs = std::filesystem;

constexpr auto kBudget = "storage-budget.v1";
constexpr auto kIndex = "index.sealed";
constexpr auto kResources = "resources";
constexpr auto kCache = "cache";
constexpr std::string_view kUnreadable = "unreadable-";

std::string indexContext(const OfflineAccount& account) { return "index." + account.ownerId + ".v1"; }

/// The folder's entries; none for a folder that cannot be read.
std::vector<fs::path> entriesOf(const fs::path& folder) {
  std::vector<fs::path> entries;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    entries.push_back(entry->path());
  }
  return entries;
}

/// The bytes of all regular files below the folder; what cannot be read counts as nothing.
std::int64_t bytesIn(const fs::path& folder) {
  constexpr auto kSkip = fs::directory_options::skip_permission_denied;
  std::uintmax_t bytes = 0;
  std::error_code error;
  for (fs::recursive_directory_iterator entry(folder, kSkip, error), end; !error && entry != end;
       entry.increment(error)) {
    std::error_code unreadable;
    if (!entry->is_regular_file(unreadable) || entry->is_symlink(unreadable)) continue;
    const auto size = entry->file_size(unreadable);
    if (!unreadable) bytes += size;
  }
  return static_cast<std::int64_t>(bytes);
}

/// Throws when it cannot tell.
bool holdsFiles(const fs::path& folder) {
  return fs::exists(folder) && std::ranges::any_of(fs::recursive_directory_iterator(folder),
                                                   [](const auto& entry) { return !entry.is_directory(); });
}

bool isOwnerFolder(const std::string& name) {
  return name.size() == 64 && name.find_first_not_of("0123456789abcdefABCDEF") == name.npos;
}

}  // namespace

std::int64_t VaultFolder::loadBudget() const {
  Bytes stored;
  attempt([&] { stored = readFile(root_ / kBudget, 8); });
  std::uint64_t bytes = 0;
  for (const auto byte : stored) bytes = bytes << 8 | byte;
  const auto isStored = [&](std::int64_t choice) {
    return stored.size() == 8 && bytes == static_cast<std::uint64_t>(choice * kGigabyte);
  };
  const auto choice = std::ranges::find_if(kBudgetChoices, isStored);
  return (choice == kBudgetChoices.end() ? 1 : *choice) * kGigabyte;
}

void VaultFolder::storeBudget(std::int64_t bytes) {
  Bytes stored;
  for (int shift = 56; shift >= 0; shift -= 8) stored.push_back(static_cast<std::uint8_t>(bytes >> shift));
  createFolder(root_);
  replaceFile(root_ / kBudget, stored, files_);
}

OfflineIndex VaultFolder::loadIndex(const OfflineAccount& account) const {
  Bytes sealed;
  try {
    sealed = readFile(pathOf(account, kIndex), kLargestIndex);
  } catch (const std::system_error& failure) {
    if (failure.code() == std::errc::file_too_large) throw OfflineError::corrupted();
    if (failure.code() != std::errc::no_such_file_or_directory) throw;
    // Taking a lost index for a new account would lead to sweeping every saved file.
    if (holdsFiles(pathOf(account, kResources))) throw OfflineError::corrupted();
    return {};
  }
  auto index = ChunkCipher::openJSON<OfflineIndex>(sealed, account.key, indexContext(account));
  if (index.version != 1) throw OfflineError::corrupted();
  return index;
}

Bytes VaultFolder::sealIndex(const OfflineAccount& account, const OfflineIndex& index) const {
  try {
    return ChunkCipher::sealJSON(index, account.key, indexContext(account));
  } catch (const Json::exception&) {
    throw OfflineError::invalidManifest("text that is not UTF-8");
  }
}

void VaultFolder::storeIndex(const OfflineAccount& account, ByteView sealed) {
  replaceFile(pathOf(account, kIndex), sealed, files_);
}

std::int64_t VaultFolder::indexBytes(const OfflineAccount& account) const {
  std::error_code error;
  const auto size = fs::file_size(pathOf(account, kIndex), error);
  return error ? 0 : static_cast<std::int64_t>(size);
}

std::int64_t VaultFolder::otherAccountsBytes(const OfflineAccount& account) const {
  std::int64_t bytes = 0;
  for (const fs::path& folder : entriesOf(root_)) {
    if (isOwnerFolder(folder.filename()) && folder != folderOf(account)) bytes += bytesIn(folder);
  }
  return bytes;
}

void VaultFolder::createFolder(const fs::path& path) {
  createPrivateFolder(path, files_);
  leaveOutOfBackups(path);
}

void VaultFolder::createEmptyFolder(const fs::path& path) {
  files_.remove(path);
  createFolder(path);
}

void VaultFolder::settle(const fs::path& path) {
  const fs::path folder = fs::is_directory(path) ? path : path.parent_path();
  for (fs::path above = folder; above != root_.parent_path(); above = above.parent_path()) {
    syncFolder(above, files_);
  }
  syncFolder(root_.parent_path(), files_);
}

void VaultFolder::removeUnused(const fs::path& path) noexcept {
  attempt([&] { files_.remove(path); });
}

void VaultFolder::sweepOrphans(const OfflineAccount& account, const OfflineIndex& index) noexcept {
  const fs::path owner = folderOf(account);
  std::set<fs::path> used;
  for (const auto& [key, saved] : index.resources) used.insert(owner / saved.directory);
  if (index.cachedAssets) {
    for (const auto& [id, cached] : *index.cachedAssets) used.insert(owner / cached.file);
  }
  const auto sweep = [&](const fs::path& folder) {
    for (const fs::path& entry : entriesOf(folder)) {
      if (!used.contains(entry)) removeUnused(entry);
    }
  };
  for (const fs::path& resource : entriesOf(owner / kResources)) sweep(resource);
  sweep(owner / kCache);

  // What a replacement left behind when the program ended in the middle of it.
  const auto sweepReplacements = [&](const fs::path& file) {
    for (const fs::path& entry : entriesOf(file.parent_path())) {
      const std::string addition = entry.extension();
      if (entry.stem() == file.filename() && isUuid(addition.substr(1))) removeUnused(entry);
    }
  };
  sweepReplacements(owner / kIndex);
  sweepReplacements(root_ / kBudget);
}

void VaultFolder::putAside(const std::string& directoryName, Clock::Date now) {
  const fs::path owner = root_ / directoryName;
  if (!fs::exists(owner)) return;
  const fs::path aside = owner / (std::string(kUnreadable) + isoText(now));
  const std::vector<fs::path> entries(fs::directory_iterator(owner), {});
  for (const fs::path& entry : entries) {
    if (entry.filename().string().starts_with(kUnreadable)) continue;
    createFolder(aside);
    files_.rename(entry, aside / entry.filename());
  }
  settle(fs::exists(aside) ? aside : owner);
}

}  // namespace velmor
