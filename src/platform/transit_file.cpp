#include "platform/transit_file.h"

#include <system_error>

#include "core/identifiers.h"
#include "platform/files.h"

namespace velmor {
namespace {

void removeFile(const std::filesystem::path* path) {
  std::error_code ignored;
  std::filesystem::remove(*path, ignored);
  delete path;
}

}  // namespace

std::filesystem::path emptyTransitFolder(std::filesystem::path folder) {
  Files::system().remove(folder);
  createPrivateFolder(folder);
  return folder;
}

TransitFile::TransitFile(const std::filesystem::path& folder, const std::string& prefix)
    : path_(new std::filesystem::path(folder / (prefix + newUuid())), removeFile) {}

TransitFile::TransitFile(const std::filesystem::path& folder, const std::string& prefix, ByteView contents)
    : TransitFile(folder, prefix) {
  Files::system().create(path()).write(contents);
}

}  // namespace velmor
