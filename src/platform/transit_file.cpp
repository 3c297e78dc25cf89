/*
 * Ties a file on disk to the lifetime of an object: copies of a TransitFile share one path, and
 * its deleter removes the file along with the last copy.
 */
#include "platform/transit_file.h"

#include <system_error>

#include "core/identifiers.h"
#include "platform/files.h"

namespace velmor {
namespace {

// Runs as a deleter and so must not throw. That the file was moved away or not created is no
// failure here.
void removeFile(const std::filesystem::path* path) {
  std::error_code ignored;
  std::filesystem::remove(*path, ignored);
  delete path;
}

}  // namespace

std::filesystem::path emptyTransitFolder(std::filesystem::path folder) {
  // The folder itself stays: a full disk may have no room for another one.
  createPrivateFolder(folder);
  for (const auto& left : std::filesystem::directory_iterator(folder)) Files::system().remove(left.path());
  return folder;
}

TransitFile::TransitFile(const std::filesystem::path& folder, const std::string& prefix)
    : path_(new std::filesystem::path(folder / (prefix + newUuid())), removeFile) {}

TransitFile::TransitFile(const std::filesystem::path& folder, const std::string& prefix, ByteView contents)
    : TransitFile(folder, prefix) {
  // The delegated constructor has finished by now, so if this throws, the destructor still runs
  // and removes a file written in part.
  Files::system().create(path()).write(contents);
}

}  // namespace velmor
