/*
 * Makes releases out of extracted folders, finds them again, and removes the others. A release is
 * a folder named by its id, with an authenticated receipt inside: `commitRelease` writes the
 * receipt, and `trustedRelease` starts from it to compare id, key, compatibility and list of
 * files. `verifiedRelease` then checks the whole tree as well. `ensureCapacity` keeps the store
 * within its limit and some space free on the volume.
 */
#include <algorithm>

#include "core/dates.h"
#include "core/identifiers.h"
#include "core/update_failure.h"
#include "updates/authenticated_file.h"
#include "updates/update_crypto.h"
#include "updates/update_limits.h"
#include "updates/update_store.h"

namespace velmor {
namespace {

namespace fs = std::filesystem;

constexpr auto kReceipt = "velmor-native-receipt.json";
// Bytes that must stay free on the volume beyond those asked for.
constexpr std::int64_t kReserve = 16'777'216;
constexpr std::int64_t kLargestRequest = UpdateLimits::kMaximumArchiveBytes +
                                         UpdateLimits::kMaximumExpandedBytes +
                                         4 * UpdateLimits::kMaximumMetadataBytes;

void require(bool holds, UpdateFailure::Kind otherwise) {
  if (!holds) throw UpdateFailure(otherwise);
}

/// Whether the list of files in the folder, by which its files are checked and served, is the signed one.
bool hasSignedList(const fs::path& folder, const UpdateTarget& target) {
  const auto list = std::ranges::find(target.files, "velmor-files.json", &UpdateFile::path);
  return hex(UpdateCrypto::sha256(folder / list->path, UpdateLimits::kMaximumFileBytes)) == list->sha256;
}

}  // namespace

fs::path UpdateStore::releaseFolder(const std::string& releaseId) const {
  // Hexadecimal digits alone can form neither a separator nor "..", so the path stays directly
  // below `releases_`.
  require(isSha256Hex(releaseId), UpdateFailure::Kind::unsafePath);
  return releases_ / releaseId;
}

UpdateReceipt UpdateStore::receipt(const std::string& releaseId) const {
  const auto payload = AuthenticatedFile::read(releaseFolder(releaseId) / kReceipt, key_);
  return fromJson<UpdateReceipt>(parseJson(textOf(payload)));
}

fs::path UpdateStore::trustedRelease(const std::string& releaseId, std::int64_t nativeBuild,
                                     const UpdateConfiguration& configuration) const {
  const auto found = receipt(releaseId);
  // An authentic receipt copied from another release's folder still names the other id and fails
  // here. So does one whose key is no longer the configured one.
  require(found.target.releaseId == releaseId && configuration.keyId() == found.keyId &&
              found.target.isCompatible(nativeBuild, configuration),
          UpdateFailure::Kind::incompatible);
  found.target.validate();
  auto folder = releaseFolder(releaseId);
  require(hasSignedList(folder, found.target), UpdateFailure::Kind::corruptArchive);
  return folder;
}

fs::path UpdateStore::verifiedRelease(const std::string& releaseId, std::int64_t nativeBuild,
                                      const UpdateConfiguration& configuration) const {
  auto folder = trustedRelease(releaseId, nativeBuild, configuration);
  // True is passed for a folder that holds its receipt, false in `commitRelease` for one that has
  // none yet.
  UpdateArchive::verifyTree(folder, receipt(releaseId).target, true);
  return folder;
}

void UpdateStore::commitRelease(const fs::path& extracted, const UpdateTarget& target,
                                const std::string& keyId) {
  // Must come before the receipt is written, since `trustedRelease` later believes the receipt.
  UpdateArchive::verifyTree(extracted, target, false);
  const auto folder = releaseFolder(target.releaseId);
  if (exists(folder)) {
    // The release is there already. The new copy is dropped only after the old one has proved to
    // have the same target and an intact tree; otherwise both stay and this throws.
    require(receipt(target.releaseId).target == target, UpdateFailure::Kind::corruptArchive);
    UpdateArchive::verifyTree(folder, target, true);
    files_.remove(extracted);
    return;
  }
  const UpdateReceipt fresh{.target = target, .verifiedAt = isoText(clock_.date()), .keyId = keyId};
  const auto contents = AuthenticatedFile::contentsFor(AuthenticatedFile::payloadOf(fresh), key_);
  // The receipt goes in before the rename, so a folder never appears under `releases_` without it.
  // The sync afterwards makes the new name last through a loss of power.
  replaceFile(extracted / kReceipt, viewOf(contents), files_);
  files_.rename(extracted, folder);
  syncFolder(releases_, files_);
}

void UpdateStore::removeRelease(const std::string& releaseId) { files_.remove(releaseFolder(releaseId)); }

void UpdateStore::prune(const std::set<std::string>& keeping, const std::string& staging) {
  const auto keepOnly = [this](const fs::path& folder, const std::set<std::string>& names) {
    for (const auto& entry : fs::directory_iterator(folder)) {
      if (!names.contains(entry.path().filename())) files_.remove(entry.path());
    }
  };
  keepOnly(releases_, keeping);
  // With the default argument no entry matches, so all of staging is emptied.
  keepOnly(staging_, {staging});
}

std::int64_t UpdateStore::usedBytes() const {
  std::int64_t total = 0;
  for (const auto& entry : fs::recursive_directory_iterator(root_)) {
    // A link anywhere in the store ends the count with `unsafePath` instead of being skipped.
    require(!entry.is_symlink(), UpdateFailure::Kind::unsafePath);
    if (entry.is_regular_file()) total += static_cast<std::int64_t>(entry.file_size());
  }
  return total;
}

void UpdateStore::ensureCapacity(std::int64_t bytes) const {
  constexpr auto kCapacity = UpdateFailure::Kind::capacity;
  require(bytes >= 0 && bytes <= kLargestRequest, kCapacity);
  // A store already over its limit gives a negative rest, which refuses even a request for 0
  // bytes.
  require(UpdateLimits::kMaximumStoreBytes - usedBytes() >= bytes, kCapacity);
  const auto free = files_.freeBytes(root_);
  // A request for 1,000,000 bytes needs 17,777,216 free. If the free space is unknown, this check
  // is passed over.
  require(!free || *free >= static_cast<std::uint64_t>(bytes + kReserve), kCapacity);
}

}  // namespace velmor
