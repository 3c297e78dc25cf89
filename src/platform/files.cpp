/*
 * Carries out file operations so that failures become `std::system_error` and replaced files
 * survive a crash. `Files` holds the single steps, and the free functions string them together:
 * `replaceFile` creates, writes, syncs and renames, then has `syncFolder` make the new name last.
 * Those that take a `Files` send their changes through it, so a derived class sees the steps in
 * order.
 */
#include "platform/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>

#include "core/identifiers.h"
#include "core/outcome.h"

namespace velmor {
namespace {

namespace fs = std::filesystem;

// The default reads `errno` where `fail` is called, so no other call may come between the failure
// and this one. The message names only the last part of the path.
[[noreturn]] void fail(const fs::path& path, int code = errno) {
  throw std::system_error(code, std::generic_category(), path.filename().string());
}

}  // namespace

bool isDiskFull(const std::system_error& failure) {
  return failure.code().value() == ENOSPC || failure.code().value() == EDQUOT;
}

Files& Files::system() {
  static Files files;
  return files;
}

OpenFile Files::create(const fs::path& path) {
  return OpenFile(path, O_WRONLY | O_CREAT | O_TRUNC, S_IRUSR | S_IWUSR);
}
void Files::write(const OpenFile& file, ByteView bytes) { file.write(bytes); }
void Files::sync(const OpenFile& file) { file.sync(); }

void Files::rename(const fs::path& from, const fs::path& to) {
  if (::rename(from.c_str(), to.c_str()) != 0) fail(to);
}

void Files::link(const fs::path& from, const fs::path& to) {
  if (::link(from.c_str(), to.c_str()) != 0) fail(to);
}

void Files::createFolder(const fs::path& path) {
  if (::mkdir(path.c_str(), S_IRWXU) == 0) return;
  // Kept because `is_directory` may change `errno`. A plain file of that name still fails, with
  // `EEXIST`.
  const int error = errno;
  if (error != EEXIST || !fs::is_directory(path)) fail(path, error);
}

void Files::remove(const fs::path& path) {
  std::error_code error;
  // `remove_all` reports no error for a missing path, it just removes nothing.
  fs::remove_all(path, error);
  if (error) fail(path, error.value());
}

std::optional<std::uint64_t> Files::freeBytes(const fs::path& path) {
  std::error_code error;
  const auto space = fs::space(path, error);
  // Some file systems, such as those of programs, call every size zero or give none.
  constexpr auto kUnknown = static_cast<std::uintmax_t>(-1);
  if (error || space.capacity == 0 || space.available == kUnknown) return std::nullopt;
  return space.available;
}

Bytes readFile(const fs::path& path, std::uint64_t maximum) {
  const OpenFile file(path, O_RDONLY);
  const auto size = file.size();
  if (size > maximum) fail(path, EFBIG);
  Bytes contents(size);
  // The file may have shrunk since its size was asked, so the buffer is cut to what was really
  // read.
  contents.resize(file.read(contents));
  return contents;
}

void replaceFile(const fs::path& path, ByteView contents, Files& files,
                 const std::function<void()>& beforeName) {
  // The new file lies in the same folder because a rename is atomic only within one file system.
  // The fresh UUID keeps two writers from sharing a file.
  const auto fresh = fs::path(path.string() + "." + newUuid());
  try {
    {
      const OpenFile file = files.create(fresh);
      files.write(file, contents);
      // Were the name changed before the contents are on disk, a crash could leave the name on an
      // incomplete file.
      files.sync(file);
    }
    if (beforeName) beforeName();
    files.rename(fresh, path);
  } catch (...) {
    ::unlink(fresh.c_str());
    throw;
  }
  // The new name already stands and the old contents are gone from it, so a failure here gets its
  // own type instead of looking like a replacement that never happened.
  try {
    syncFolder(path.parent_path(), files);
  } catch (const std::system_error& failure) {
    throw ReplacedOnlyForNow(failure.code(), path.filename().string());
  }
}

void createPrivateFolder(const fs::path& path, Files& files) {
  // The recursion ends at a parent that exists, at the root, which is its own parent, or at a
  // relative name without one. For "a/b/c" with only "a" there, "b" is created before "c".
  if (path.has_parent_path() && path.parent_path() != path && !fs::exists(path.parent_path())) {
    createPrivateFolder(path.parent_path(), files);
  }
  files.createFolder(path);
}

// The result of `setxattr` is ignored, so a file system without such attributes causes no failure.
void leaveOutOfBackups(const fs::path& folder) {
  // A cache tag would also invite cleaning programs, which delete what exists nowhere else.
  constexpr std::string_view kNo = "false";
  ::setxattr(folder.c_str(), "user.xdg.robots.backup", kNo.data(), kNo.size(), 0);
}

void syncFolder(const fs::path& path, Files& files) {
  try {
    // `O_DIRECTORY` makes the open fail if the path is not a folder.
    files.sync(OpenFile(path, O_RDONLY | O_DIRECTORY));
  } catch (const std::system_error& failure) {
    // Some file systems put names on disk by themselves and refuse to be asked.
    if (failure.code() != std::errc::invalid_argument) throw;
  }
}

}  // namespace velmor
