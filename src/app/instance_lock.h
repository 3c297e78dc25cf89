#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "platform/open_file.h"

namespace velmor {

/// The data folder belongs to one running program at a time, also where several computers share it. Held
/// until the process ends.
class InstanceLock {
 public:
  /// Creates the folder if it is missing. Throws `std::system_error` when it can't be used.
  explicit InstanceLock(const std::filesystem::path& folder);

  /// False while another program holds it.
  bool held() const { return held_; }
  /// On which other computer that program runs; none if it is this one, or if that can't be told.
  std::optional<std::string> otherComputer() const;

 private:
  std::filesystem::path computer_;
  OpenFile file_;
  bool held_;
};

}  // namespace velmor
