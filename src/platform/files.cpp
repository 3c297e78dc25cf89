#include "platform/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

#include "core/identifiers.h"
#include "platform/open_file.h"

namespace velmor {
namespace {

[[noreturn]] void fail(const std::filesystem::path& path, int code = errno) {
  throw std::system_error(code, std::generic_category(), path.filename().string());
}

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
