#include "vault/vault_folder.h"

#include <fcntl.h>

#include <algorithm>
#include <set>
#include <vector>

#include "core/identifiers.h"
#include "vault/chunk_cipher.h"

namespace velmor {
namespace {

namespace fs = std::filesystem;

constexpr auto kBudget = "storage-budget.v1";
constexpr auto kIndex = "index.sealed";
constexpr auto kEarlierIndex = "index.earlier";
constexpr auto kResources = "resources";
constexpr auto kCache = "cache";
constexpr auto kUnreadable = ".unreadable-";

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
  return std::ranges::any_of(fs::recursive_directory_iterator(folder),
                             [](const auto& entry) { return !entry.is_directory(); });
}

/// What a sealed index begins with. No two have the same.
constexpr std::size_t kNonce = 12;

Bytes nonceIn(ByteView sealed) { return {sealed.begin(), sealed.begin() + kNonce}; }

/// Empty without a file.
Bytes nonceOf(const fs::path& index) {
  try {
    Bytes nonce(kNonce);
    nonce.resize(OpenFile(index, O_RDONLY).read(nonce));
    return nonce;
  } catch (const std::system_error& failure) {
    if (failure.code() != std::errc::no_such_file_or_directory) throw;
    return {};
  }
}

/// A valid seal means that all is whole: text that this program does not understand is a newer one's.
OfflineIndex indexIn(ByteView text) {
  auto index = ChunkCipher::valueIn<OfflineIndex>(text);
  if (index.version != 1) throw OfflineError::corrupted();
  return index;
}

void dropMissingIn(const fs::path& folder, OfflineIndex& index) {
  const auto isMissing = [&](const auto& entry) { return !fs::exists(folder / pathIn(entry.second)); };
  std::erase_if(index.resources, isMissing);
  if (index.cachedAssets) std::erase_if(*index.cachedAssets, isMissing);
}

void dropQueries(OfflineIndex& index) {
  const auto dropFrom = [](ContentAsset& asset) {
    if (asset.url) asset.url->resize(std::min(asset.url->size(), asset.url->find('?')));
  };
  for (auto& [key, saved] : index.resources) std::ranges::for_each(saved.manifest.assets, dropFrom);
  if (!index.cachedAssets) return;
  for (auto& [id, cached] : *index.cachedAssets) dropFrom(cached.asset);
}

bool isOwnerFolder(const std::string& name) {
  return name.size() == 64 && name.find_first_not_of("0123456789abcdefABCDEF") == name.npos;
}

}  // namespace

std::int64_t VaultFolder::loadBudget() const {
  Bytes stored;
  try {
    stored = readFile(root_ / kBudget, 8);
  } catch (const std::system_error& failure) {
    // Whoever has chosen more would lose what was only read, and could save nothing.
    const bool isNone =
        failure.code() == std::errc::no_such_file_or_directory || failure.code() == std::errc::file_too_large;
    if (!isNone) throw;
  }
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

/// The text of an index; none for one that is missing or fails its check, or `isUnreadable`.
std::optional<Bytes> VaultFolder::openIndex(const fs::path& file, const OfflineAccount& account,
                                            bool& isUnreadable) {
  try {
    const Bytes sealed = readFile(file, kLargestIndex);
    Bytes text = ChunkCipher::openText(sealed, account.key, indexContext(account));
    latest_ = {nonceIn(sealed)};
    return text;
  } catch (const OfflineError&) {
    return std::nullopt;
  } catch (const std::system_error& failure) {
    // Some file systems check by themselves, and then cannot read what was damaged.
    for (const auto known :
         {std::errc::no_such_file_or_directory, std::errc::file_too_large, std::errc::io_error}) {
      if (failure.code() != known) continue;
      isUnreadable = isUnreadable || known == std::errc::io_error;
      return std::nullopt;
    }
    throw;
  }
}

OfflineIndex VaultFolder::loadIndex(const OfflineAccount& account) {
  const fs::path owner = folderOf(account);
  if (const auto index = readIndex(owner, account)) return *index;
  // Taking a lost index for a new account would lead to sweeping every saved file. One that has come back
  // only now is found again at once.
  putAside(account.directoryName());
  for (const fs::path& aside : foldersAside(account.directoryName())) {
    const auto index = readIndex(aside, account);
    if (!index) continue;
    files_.rename(aside, owner);
    syncFolder(root_, files_);
    return *index;
  }
  latest_ = {Bytes()};
  return {};
}

std::optional<OfflineIndex> VaultFolder::readIndex(const fs::path& folder, const OfflineAccount& account) {
  bool isUnreadable = false;
  if (const auto text = openIndex(folder / kIndex, account, isUnreadable)) return indexIn(*text);
  const auto earlier = openIndex(folder / kEarlierIndex, account, isUnreadable);
  // A home folder on a server fails for a moment. Its documents must not be set aside for that.
  if (!earlier && isUnreadable) throw OfflineError::corrupted();
  if (!earlier) return std::nullopt;
  // That moment may just be over.
  if (const auto text = openIndex(folder / kIndex, account, isUnreadable)) return indexIn(*text);
  OfflineIndex index = indexIn(*earlier);
  dropMissingIn(folder, index);
  // Else the next save would keep the damaged one.
  files_.rename(folder / kEarlierIndex, folder / kIndex);
  return index;
}

void VaultFolder::putAside(const std::string& directoryName) {
  const fs::path owner = root_ / directoryName;
  const fs::path aside = root_ / (directoryName + kUnreadable + newUuid());
  if (!fs::exists(owner)) return;
  files_.rename(owner, aside);
  // Looked into only under this name: what comes back meanwhile, with all its files, has the other one.
  if (holdsFiles(aside)) {
    syncFolder(root_, files_);
  } else {
    files_.remove(aside);
  }
}

std::vector<fs::path> VaultFolder::foldersAside(const std::string& directoryName) const {
  const auto beginning = directoryName + kUnreadable;
  auto entries = entriesOf(root_);
  std::erase_if(entries,
                [&](const fs::path& entry) { return !entry.filename().string().starts_with(beginning); });
  return entries;
}

void VaultFolder::removeOwner(const std::string& directoryName) {
  for (const fs::path& aside : foldersAside(directoryName)) files_.remove(aside);
  files_.remove(root_ / directoryName);
}

Bytes VaultFolder::sealIndex(const OfflineAccount& account, OfflineIndex index) const {
  dropQueries(index);
  try {
    return ChunkCipher::sealJSON(index, account.key, indexContext(account));
  } catch (const Json::exception&) {
    throw OfflineError::invalidManifest("text that is not UTF-8");
  }
}

void VaultFolder::storeIndex(const OfflineAccount& account, ByteView sealed) {
  const fs::path index = pathOf(account, kIndex);
  const Bytes nonce = nonceIn(sealed);
  replaceFile(index, sealed, files_, [&] {
    if (holdsAnother(account)) throw std::system_error(ENOENT, std::generic_category(), kIndex);
    latest_.insert(nonce);
    // After `retireIndex` the earlier one is all there is, until the new one has its name.
    if (!fs::exists(index)) return;
    attempt([&] {
      files_.remove(pathOf(account, kEarlierIndex));
      files_.link(index, pathOf(account, kEarlierIndex));
    });
  });
  latest_ = {nonce};
}

bool VaultFolder::holdsAnother(const OfflineAccount& account) const {
  Bytes nonce = nonceOf(pathOf(account, kIndex));
  if (nonce.empty()) nonce = nonceOf(pathOf(account, kEarlierIndex));  // after `retireIndex`
  return !latest_.contains(nonce);
}

void VaultFolder::retireIndex(const OfflineAccount& account) noexcept {
  attempt([&] { files_.rename(pathOf(account, kIndex), pathOf(account, kEarlierIndex)); });
}

void VaultFolder::dropMissing(const OfflineAccount& account, OfflineIndex& index) const {
  if (holdsAnother(account)) return;
  OfflineIndex remaining = index;
  dropMissingIn(folderOf(account), remaining);
  // Of a folder that has gone away meanwhile, all files seem to be missing.
  if (!holdsAnother(account)) index = std::move(remaining);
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

std::int64_t VaultFolder::asideBytes() const {
  std::int64_t bytes = 0;
  for (const fs::path& folder : entriesOf(root_)) {
    if (folder.extension().string().starts_with(kUnreadable)) bytes += bytesIn(folder);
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
  std::vector<fs::path> orphans;
  const auto sweep = [&](const fs::path& folder) {
    for (const fs::path& entry : entriesOf(folder)) {
      if (!used.contains(entry)) orphans.push_back(entry);
    }
  };
  for (const fs::path& resource : entriesOf(owner / kResources)) sweep(resource);
  sweep(owner / kCache);

  // What a replacement left behind when the program ended in the middle of it.
  const auto sweepReplacements = [&](const fs::path& file) {
    for (const fs::path& entry : entriesOf(file.parent_path())) {
      const std::string addition = entry.extension();
      if (entry.stem() == file.filename() && isUuid(addition.substr(1))) orphans.push_back(entry);
    }
  };
  sweepReplacements(owner / kIndex);
  sweepReplacements(root_ / kBudget);

  // Only now is it certain that they were found beside this index.
  attempt([&] {
    if (holdsAnother(account)) return;
    for (const fs::path& orphan : orphans) removeUnused(orphan);
  });
}

}  // namespace velmor
