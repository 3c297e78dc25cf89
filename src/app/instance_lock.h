#pragma once

#include <filesystem>

#include "platform/open_file.h"

namespace velmor {

/// The data folder belongs to one running program at a time. Held until the process ends.
class InstanceLock {
 public:
  /// Creates the folder if it is missing. Throws `std::system_error` when it can't be used.
  explicit InstanceLock(const std::filesystem::path& folder);

  /// False while another program holds it.
  bool held() const { return held_; }

 private:
  OpenFile file_;
  bool held_;
};

}  // namespace velmor
