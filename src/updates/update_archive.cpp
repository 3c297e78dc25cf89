/*
 * Turns a downloaded archive into a folder with the files of one target, and checks such folders.
 * Size, digest, signature and headers are tested on a single copy in memory before anything is
 * written. Then the files are unpacked, and the finished tree is read back from disk and compared
 * with the target. That last pass also works alone on a folder made earlier, which may hold a
 * receipt besides.
 */
#include "updates/update_archive.h"

#include <array>
#include <map>
#include <set>

#include "core/task.h"
#include "core/update_failure.h"
#include "core/update_path.h"
#include "updates/archive_extraction.h"
#include "updates/update_crypto.h"
#include "updates/update_limits.h"
#include "updates/web_compatibility.h"

namespace velmor {
namespace {

using Kind = UpdateFailure::Kind;
constexpr auto kReceipt = "velmor-native-receipt.json";
constexpr auto kLargestReceipt = 4 * UpdateLimits::kMaximumMetadataBytes;

void require(bool holds, Kind otherwise) {
  if (!holds) throw UpdateFailure(otherwise);
}

std::int64_t sizeOf(const std::filesystem::path& file) { return static_cast<std::int64_t>(file_size(file)); }

void extract(const std::vector<ArchiveEntry>& entries, const std::filesystem::path& folder,
             const std::stop_token& stop, Files& files) {
  for (const ArchiveEntry& entry : entries) {
    const auto path = folder / entry.file->path;
    createPrivateFolder(path.parent_path(), files);
    const auto file = files.create(path);
    unpack(entry, [&](ByteView piece) {
      // Asked before each piece, so that a stop can end a large file half way; verifyAndExtract
      // then removes the folder.
      if (stop.stop_requested()) throw Cancelled();
      files.write(file, piece);
    });
    files.sync(file);
  }
}

/// The files of a target that were not met yet, and the folders that they need.
struct Expected {
  // Keeps pointers into the target, which must therefore outlive this object. A file
  // "assets/js/app.js" adds the folders "assets/js" and "assets"; the walk upwards ends at the
  // empty parent.
  explicit Expected(const UpdateTarget& target) {
    for (const UpdateFile& file : target.files) {
      files.emplace(file.path, &file);
      for (auto folder = std::filesystem::path(file.path).parent_path(); !folder.empty();
           folder = folder.parent_path()) {
        folders.insert(folder);
      }
    }
  }

  void check(const std::filesystem::path& item, const std::string& path) {
    // Taking the entry out of the map marks the file as met. An unknown path gives an empty node,
    // which the next line refuses before it is read.
    const auto file = files.extract(path);
    // The size is compared first, so a file of the wrong length is never hashed.
    require(!file.empty() && is_regular_file(item) && sizeOf(item) == file.mapped()->sizeBytes,
            Kind::incomplete);
    const auto digest = UpdateCrypto::sha256(item, static_cast<std::uint64_t>(file.mapped()->sizeBytes));
    require(hex(digest) == file.mapped()->sha256, Kind::corruptArchive);
  }

  std::map<std::string, const UpdateFile*> files;
  std::set<std::string> folders;
};

}  // namespace

std::string_view nameOf(UpdateArchivePhase phase) {
  // The names follow the order of the enum, whose value is the index here; a new phase must be put
  // in at the same place in both.
  constexpr std::array kNames = {"size", "digest", "signature", "headers", "extraction", "files", "complete"};
  return kNames[static_cast<std::size_t>(phase)];
}

void UpdateArchive::verifyAndExtract(const std::filesystem::path& archive,
                                     const std::filesystem::path& folder, const UpdateTarget& target,
                                     std::string_view publicKeyPEM, const OnPhase& onPhase,
                                     const std::stop_token& stop, Files& files) {
  using Phase = UpdateArchivePhase;
  const auto enter = [&](Phase phase) {
    if (onPhase) onPhase(phase);
  };
  target.validate();
  enter(Phase::size);
  // The status of the link itself is asked for, so a symbolic link is refused even when it leads
  // to a proper file.
  require(is_regular_file(symlink_status(archive)) && sizeOf(archive) == target.archiveBytes,
          Kind::corruptArchive);
  // Read once: what was signed is what gets extracted, whatever happens to the file meanwhile.
  const Bytes bytes = readFile(archive, static_cast<std::uint64_t>(target.archiveBytes));
  enter(Phase::digest);
  const auto digest = sha256(bytes);
  require(hex(digest) == target.archiveSha256, Kind::corruptArchive);
  enter(Phase::signature);
  UpdateCrypto::verifySignature(digest, target.signatureBase64, UpdateCrypto::publicKey(publicKeyPEM));
  enter(Phase::headers);
  const auto entries = validateHeaders(bytes, target);

  // This stands before the try block, because the cleanup there would otherwise delete a folder
  // that was already present. A dangling link counts as present too.
  require(!exists(symlink_status(folder)), Kind::unsafePath);
  files.createFolder(folder);
  try {
    enter(Phase::extraction);
    extract(entries, folder, stop, files);
    enter(Phase::files);
    verifyTree(folder, target, false);
  } catch (...) {
    std::error_code ignored;
    // An error while removing is dropped, so that the caller gets the failure that led here.
    remove_all(folder, ignored);
    throw;
  }
  enter(Phase::complete);
}

void UpdateArchive::verifyTree(const std::filesystem::path& folder, const UpdateTarget& target,
                               bool allowingReceipt) {
  require(is_directory(symlink_status(folder)), Kind::unsafePath);
  Expected expected(target);
  for (const auto& item : std::filesystem::recursive_directory_iterator(folder)) {
    const auto path = item.path().lexically_relative(folder).string();
    // Must come before the question for a directory, which follows links and would take a link to
    // a folder for the folder itself.
    require(!item.is_symlink(), Kind::unsafePath);
    if (item.is_directory()) {
      UpdatePath::validate(path, true);
      require(expected.folders.contains(path), Kind::unsafePath);
    } else if (allowingReceipt && path == kReceipt) {
      require(item.is_regular_file() && sizeOf(item) <= kLargestReceipt, Kind::corruptArchive);
    } else {
      expected.check(item, path);
    }
  }
  // What is left in the map was not met during the walk: with three files in the target and two on
  // disk, one remains and the tree is refused.
  require(expected.files.empty(), Kind::incomplete);
  NativeWebCompatibility::validate(folder);
}

}  // namespace velmor
