#include "platform/saved_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <optional>

#include "core/identifiers.h"
#include "core/outcome.h"

namespace velmor {
namespace {

constexpr std::size_t kPiece = 1'048'576;
constexpr unsigned kUsual = 0666;  // Less what the person's settings take away.
constexpr unsigned kPrivate = 0600;

void write(const std::filesystem::path& path, const std::optional<std::filesystem::path>& replaced,
           ByteView contents, const std::function<void()>& check, Files& files) {
  const OpenFile file(path, O_WRONLY | O_CREAT | O_EXCL, replaced ? kPrivate : kUsual);
  if (replaced) file.takeAccessOf(*replaced);
  while (!contents.empty()) {
    check();
    const auto size = std::min(kPiece, contents.size());
    files.write(file, contents.first(size));
    contents = contents.subspan(size);
  }
  files.sync(file);
}

}  // namespace

void saveFile(const std::filesystem::path& path, ByteView contents, const std::function<void()>& check,
              Files& files) {
  std::optional<std::filesystem::path> replaced;
  if (std::filesystem::exists(path)) replaced = std::filesystem::canonical(path);
  const auto target = replaced.value_or(path);
  const auto fresh = target.parent_path() / (newUuid() + ".part");
  try {
    write(fresh, replaced, contents, check, files);
    check();
    files.rename(fresh, target);
  } catch (...) {
    ::unlink(fresh.c_str());
    throw;
  }
  // It is saved. Not every place that people choose can put a folder on disk.
  attempt([&] { syncFolder(target.parent_path(), files); });
}

}  // namespace velmor
