#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "core/bytes.h"

namespace velmor {

/// A private folder for files on their way, without those that an earlier run of the program left behind.
std::filesystem::path emptyTransitFolder(std::filesystem::path folder);

/// A file on its way from one place to another, removed when nobody holds it any more. Whoever wants to
/// keep it moves it elsewhere.
class TransitFile {
 public:
  /// Names a file in the folder, but does not create it.
  TransitFile(const std::filesystem::path& folder, const std::string& prefix);
  /// Creates it with these contents, readable by the user alone.
  TransitFile(const std::filesystem::path& folder, const std::string& prefix, ByteView contents);

  const std::filesystem::path& path() const { return *path_; }

 private:
  std::shared_ptr<const std::filesystem::path> path_;
};

}  // namespace velmor
