#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <system_error>

#include "core/bytes.h"
#include "platform/open_file.h"

namespace velmor {

/// All failures are `std::system_error` with the system's code, so callers can tell a missing file from
/// one that cannot be read.

/// The volume is full, or this user's share of it.
bool isDiskFull(const std::system_error& failure);

/// The steps that change files, for what must survive a crash or a full disk. Tests derive from it to let
/// one step fail, or to see what the disk holds after each.
class Files {
 public:
  virtual ~Files() = default;
  static Files& system();

  /// An empty file for the user alone, in place of any of that name.
  virtual OpenFile create(const std::filesystem::path& path);
  virtual void write(const OpenFile& file, ByteView bytes);
  /// Puts a file's contents, or a folder's entries, on disk.
  virtual void sync(const OpenFile& file);
  virtual void rename(const std::filesystem::path& from, const std::filesystem::path& to);
  /// Gives the file a second name. Not every file system can.
  virtual void link(const std::filesystem::path& from, const std::filesystem::path& to);
  /// For the user alone; its parent must exist. One that exists already is no failure.
  virtual void createFolder(const std::filesystem::path& path);
  /// With everything in it; a missing one is no failure.
  virtual void remove(const std::filesystem::path& path);
  /// What the volume still has for this user; none when it does not tell.
  virtual std::optional<std::uint64_t> freeBytes(const std::filesystem::path& path);
};

/// The whole file; a file larger than `maximum` bytes fails with `EFBIG`.
Bytes readFile(const std::filesystem::path& path, std::uint64_t maximum);

/// The new contents are in place, but a crash may still bring back the old ones.
class ReplacedOnlyForNow : public std::system_error {
 public:
  using std::system_error::system_error;
};

/// Replaces the file so that after a crash either the old or the new contents are there, whole: contents,
/// then name, then folder reach the disk. Readable by the user alone. A crash may leave the new contents
/// beside it, under its name with an extension added. `beforeName` runs between the first two; what it throws
/// leaves the old contents.
void replaceFile(const std::filesystem::path& path, ByteView contents, Files& files = Files::system(),
                 const std::function<void()>& beforeName = {});

/// Creates the folder and its missing parents, for the user alone.
void createPrivateFolder(const std::filesystem::path& path, Files& files = Files::system());

/// Asks backup programs to pass over the folder. Not every file system keeps the request.
void leaveOutOfBackups(const std::filesystem::path& folder);

/// Puts the folder's entries on disk, if the file system can be told to.
void syncFolder(const std::filesystem::path& path, Files& files = Files::system());

}  // namespace velmor
