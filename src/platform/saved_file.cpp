#include "platform/saved_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <optional>

#include "core/identifiers.h"
#include "core/outcome.h"

namespace velmor {
namespace {

constexpr unsigned kUsual = 0666;  // Less what the person's settings take away.
constexpr unsigned kPrivate = 0600;

void write(const std::filesystem::path& path, const std::optional<std::filesystem::path>& replaced,
           ByteView contents, Files& files) {
  const OpenFile file(path, O_WRONLY | O_CREAT | O_EXCL, replaced ? kPrivate : kUsual);
  if (replaced) file.takeAccessOf(*replaced);
  files.write(file, contents);
  files.sync(file);
}

}  // namespace

void saveFile(const std::filesystem::path& path, ByteView contents, Files& files) {
  std::optional<std::filesystem::path> replaced;
  if (std::filesystem::exists(path)) replaced = std::filesystem::canonical(path);
  const auto target = replaced.value_or(path);
  const auto fresh = target.parent_path() / (newUuid() + ".part");
  try {
    write(fresh, replaced, contents, files);
    files.rename(fresh, target);
  } catch (...) {
    ::unlink(fresh.c_str());
    throw;
  }
  // It is saved. Not every place that people choose can put a folder on disk.
  attempt([&] { syncFolder(target.parent_path(), files); });
}

}  // namespace velmor
