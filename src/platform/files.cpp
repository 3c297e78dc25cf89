#include "platform/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

#include "core/identifiers.h"

namespace velmor {
namespace {

[[noreturn]] void fail(const std::filesystem::path& path, int code = errno) {
  throw std::system_error(code, std::generic_category(), path.filename().string());
}

class OpenFile {
 public:
  OpenFile(const std::filesystem::path& path, int flags, mode_t mode = 0)
      : path_(path), descriptor_(::open(path.c_str(), flags | O_CLOEXEC, mode)) {
    if (descriptor_ < 0) fail(path_);
  }
  ~OpenFile() { ::close(descriptor_); }
  OpenFile(const OpenFile&) = delete;

  std::uint64_t size() const {
    struct stat status{};
    if (::fstat(descriptor_, &status) != 0) fail(path_);
    return static_cast<std::uint64_t>(status.st_size);
  }
  std::size_t read(std::span<std::uint8_t> into) const {
    const auto count = ::read(descriptor_, into.data(), into.size());
    if (count < 0) fail(path_);
    return static_cast<std::size_t>(count);
  }
  void write(ByteView bytes) const {
    while (!bytes.empty()) {
      const auto count = ::write(descriptor_, bytes.data(), bytes.size());
      if (count < 0 && errno == EINTR) continue;
      if (count < 0) fail(path_);
      bytes = bytes.subspan(static_cast<std::size_t>(count));
    }
  }
  void sync() const {
    if (::fsync(descriptor_) != 0) fail(path_);
  }

 private:
  const std::filesystem::path& path_;
  int descriptor_;
};

}  // namespace

Bytes readFile(const std::filesystem::path& path, std::uint64_t maximum) {
  const OpenFile file(path, O_RDONLY);
  const auto size = file.size();
  if (size > maximum) fail(path, EFBIG);
  Bytes contents(size);
  std::size_t filled = 0;
  while (filled < contents.size()) {
    const auto count = file.read(std::span(contents).subspan(filled));
    if (count == 0) break;
    filled += count;
  }
  contents.resize(filled);
  return contents;
}

void replaceFile(const std::filesystem::path& path, ByteView contents) {
  const auto fresh = std::filesystem::path(path.string() + "." + newUuid());
  try {
    {
      const OpenFile file(fresh, O_WRONLY | O_CREAT | O_EXCL, S_IRUSR | S_IWUSR);
      file.write(contents);
      file.sync();
    }
    if (::rename(fresh.c_str(), path.c_str()) != 0) fail(path);
  } catch (...) {
    ::unlink(fresh.c_str());
    throw;
  }
  syncFolder(path.parent_path());
}

void createPrivateFolder(const std::filesystem::path& path) {
  if (::mkdir(path.c_str(), S_IRWXU) == 0) return;
  if (errno == ENOENT && path.has_parent_path() && path.parent_path() != path) {
    createPrivateFolder(path.parent_path());
    if (::mkdir(path.c_str(), S_IRWXU) == 0) return;
  }
  if (errno != EEXIST || !std::filesystem::is_directory(path)) fail(path);
}

void syncFolder(const std::filesystem::path& path) { OpenFile(path, O_RDONLY | O_DIRECTORY).sync(); }

}  // namespace velmor
