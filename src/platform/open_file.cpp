/*
 * Wraps one descriptor from opening to closing and turns failed system calls into exceptions that
 * carry `errno`. Reading and writing go on from the descriptor's current place and repeat the
 * system call until all is done, since one call may move fewer bytes than asked.
 */
#include "platform/open_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

namespace velmor {
namespace {

// Must directly follow the failed call, before anything else changes `errno`. The message has only
// the file's name, not its folder.
[[noreturn]] void fail(const std::filesystem::path& path) {
  throw std::system_error(errno, std::generic_category(), path.filename().string());
}

struct stat statusOf(int descriptor, const std::filesystem::path& path) {
  struct stat status{};
  if (::fstat(descriptor, &status) != 0) fail(path);
  return status;
}

}  // namespace

// `O_CLOEXEC` keeps the descriptor out of programs started later. When this throws, the destructor
// does not run, and there is nothing to close.
OpenFile::OpenFile(const std::filesystem::path& path, int flags, unsigned mode)
    : path_(path), descriptor_(::open(path.c_str(), flags | O_CLOEXEC, mode)) {
  if (descriptor_ < 0) fail(path_);
}
OpenFile::~OpenFile() { ::close(descriptor_); }

bool OpenFile::isRegular() const { return S_ISREG(statusOf(descriptor_, path_).st_mode); }

std::uint64_t OpenFile::size() const {
  return static_cast<std::uint64_t>(statusOf(descriptor_, path_).st_size);
}

// With 10 bytes left and room for 16, the first call may give 10 and the next 0, which ends the
// loop with 10.
std::size_t OpenFile::read(std::span<std::uint8_t> into) const {
  std::size_t filled = 0;
  while (filled < into.size()) {
    const auto count = ::read(descriptor_, into.data() + filled, into.size() - filled);
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) fail(path_);
    if (count == 0) break;
    filled += static_cast<std::size_t>(count);
  }
  return filled;
}

void OpenFile::write(ByteView bytes) const {
  while (!bytes.empty()) {
    const auto count = ::write(descriptor_, bytes.data(), bytes.size());
    if (count < 0 && errno == EINTR) continue;
    if (count < 0) fail(path_);
    bytes = bytes.subspan(static_cast<std::size_t>(count));
  }
}

void OpenFile::sync() const {
  if (::fsync(descriptor_) != 0) fail(path_);
}

// The group changes before the permissions, so that the former group never gets rights meant for
// the new one.
void OpenFile::takeAccessOf(const std::filesystem::path& other) const {
  struct stat status{};
  if (::stat(other.c_str(), &status) != 0) fail(other);
  auto permissions = status.st_mode & (S_IRWXU | S_IRWXG | S_IRWXO);
  // Who is not in the group cannot give it the file. Their own group then gets no more than everybody.
  if (::fchown(descriptor_, static_cast<uid_t>(-1), status.st_gid) != 0) {
    // For example, 0664 becomes 0644: the group's 6 is replaced by the 4 of everybody.
    permissions = (permissions & ~S_IRWXG) | (permissions & S_IRWXO) << 3;
  }
  // Not every file system has permissions to set.
  (void)::fchmod(descriptor_, permissions);
}

bool OpenFile::lock() const {
  if (::flock(descriptor_, LOCK_EX | LOCK_NB) == 0) return true;
  // Only a lock held elsewhere gives false; other failures throw.
  if (errno != EWOULDBLOCK) fail(path_);
  return false;
}

}  // namespace velmor
