#include "platform/transit_file.h"

#include <system_error>

#include "core/identifiers.h"

namespace velmor {
namespace {

void removeFile(const std::filesystem::path* path) {
  std::error_code ignored;
  std::filesystem::remove(*path, ignored);
  delete path;
}

}  // namespace

TransitFile::TransitFile(const std::filesystem::path& folder, const std::string& prefix)
    : path_(new std::filesystem::path(folder / (prefix + newUuid())), removeFile) {}

}  // namespace velmor
