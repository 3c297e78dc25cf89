/*
 * Takes a release through its staging folder: `beginDownload` makes room and reports what is
 * already there, `append` adds bytes, `extract` checks and unpacks them, and `commitDownload`
 * makes them a release. The calls must come in this order.
 */
#include <fcntl.h>
#include <sys/stat.h>

#include "core/outcome.h"
#include "core/update_failure.h"
#include "updates/authenticated_file.h"
#include "updates/update_store.h"

namespace velmor {
namespace {

namespace fs = std::filesystem;

constexpr auto kArchive = "web.zip";
constexpr auto kExtracted = "verified";
/// For what a receipt may take beyond its own bytes.
constexpr std::int64_t kHeadroom = 16'384;

std::int64_t sizeOf(const fs::path& file) {
  // A file that is missing, or whose size cannot be read, counts as 0 bytes.
  std::error_code missing;
  const auto size = file_size(file, missing);
  return missing ? 0 : static_cast<std::int64_t>(size);
}

std::int64_t receiptBytes(const UpdateTarget& target, const std::string& keyId) {
  const auto payload = AuthenticatedFile::payloadOf(UpdateReceipt{.target = target, .keyId = keyId});
  // Allows for growth by a third: a payload of 3,000 bytes counts as 4,000 + 16,384 = 20,384.
  return static_cast<std::int64_t>(payload.size() * 4 / 3) + kHeadroom;
}

}  // namespace

fs::path UpdateStore::stagingFolder(const std::string& releaseId) const {
  // Goes through `releaseFolder` for its check of the id, which throws for one that is no SHA-256.
  return staging_ / releaseFolder(releaseId).filename();
}

std::int64_t UpdateStore::beginDownload(const UpdateTarget& target, const std::string& keyId,
                                        const std::set<std::string>& keeping) {
  // A committed copy of this release goes even if `keeping` names it. Its staging folder survives
  // the pruning, so that the download can resume.
  removeRelease(target.releaseId);
  prune(keeping, target.releaseId);
  const auto folder = stagingFolder(target.releaseId);
  files_.createFolder(folder);
  files_.remove(folder / kExtracted);
  const auto archive = folder / kArchive;
  // More bytes than the target has cannot be a beginning of its archive. This also keeps the
  // difference below from being negative.
  if (sizeOf(archive) > target.archiveBytes) files_.remove(archive);

  const auto existing = sizeOf(archive);
  // The bytes already there take up space already, so only the rest is asked for: with 4 of 10 MB
  // present, 6 MB plus the extracted files and the receipt.
  ensureCapacity(target.archiveBytes - existing + target.expandedBytes + receiptBytes(target, keyId));
  return existing;
}

void UpdateStore::append(const std::string& releaseId, ByteView bytes) {
  // Appending continues where an earlier run stopped, and `O_NOFOLLOW` makes opening fail if the
  // archive is a symbolic link.
  const OpenFile archive(stagingFolder(releaseId) / kArchive, O_WRONLY | O_CREAT | O_APPEND | O_NOFOLLOW,
                         S_IRUSR | S_IWUSR);
  files_.write(archive, bytes);
  files_.sync(archive);
}

void UpdateStore::extract(const UpdateTarget& target, const std::string& publicKeyPEM,
                          const UpdateArchive::OnPhase& onPhase, const std::stop_token& stop) {
  const auto folder = stagingFolder(target.releaseId);
  try {
    UpdateArchive::verifyAndExtract(folder / kArchive, folder / kExtracted, target, publicKeyPEM, onPhase,
                                    stop, files_);
  } catch (const UpdateFailure&) {
    attempt([&] { files_.remove(folder / kArchive); });
    throw;
  }
}

void UpdateStore::commitDownload(const UpdateTarget& target, const std::string& keyId) {
  const auto folder = stagingFolder(target.releaseId);
  commitRelease(folder / kExtracted, target, keyId);
  // The release is in place by now, so this only tidies up.
  attempt([&] { files_.remove(folder); });
}

}  // namespace velmor
