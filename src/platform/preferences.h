#pragma once

#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "core/json.h"

namespace velmor {

/// Small lasting values by key, all in one file. A value of another type than the one asked for counts as
/// absent. Main loop only.
class Preferences {
 public:
  /// Reads the file; a missing one is empty. One that cannot be understood is kept beside it, as "damaged".
  /// Throws `std::system_error` for one that cannot be read.
  explicit Preferences(std::filesystem::path file);

  std::optional<std::string> text(const std::string& key) const;
  std::optional<std::vector<std::string>> texts(const std::string& key) const;
  /// The texts of all keys that begin like this.
  std::set<std::string> textsUnder(const std::string& beginning) const;

  /// The value is on disk when this returns. Throws `std::system_error` and then keeps the old one.
  void set(const std::string& key, Json value);
  void remove(const std::string& key);

 private:
  void replace(Json values);

  std::filesystem::path file_;
  Json values_ = Json::object();
};

}  // namespace velmor
