#pragma once

#include <filesystem>

namespace velmor {

/// The data folder belongs to one running program at a time. Held until the process ends.
class InstanceLock {
 public:
  /// Creates the folder if it is missing.
  explicit InstanceLock(const std::filesystem::path& folder);
  ~InstanceLock();
  InstanceLock(const InstanceLock&) = delete;

  bool held() const { return held_; }

 private:
  int file_;
  bool held_;
};

}  // namespace velmor
