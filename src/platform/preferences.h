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
///
/// The file may lie on a server or a disk that is away for a moment, also at the start. So whatever stands in
/// it now counts, and while nothing does, what was last known.
class Preferences {
 public:
  /// A missing file is empty. One that cannot be understood is kept beside it, as "damaged". Throws
  /// `std::system_error` for one that cannot be read.
  explicit Preferences(std::filesystem::path file);

  std::optional<std::string> text(const std::string& key);
  std::optional<std::vector<std::string>> texts(const std::string& key);
  /// The texts of all keys that begin like this.
  std::set<std::string> textsUnder(const std::string& beginning);

  /// The value is on disk when this returns. Throws `std::system_error` and then keeps the old one, also for
  /// a file that cannot be read.
  void set(const std::string& key, Json value);
  void remove(const std::string& key);

 private:
  void refresh();
  const Json& latest();
  void replace(Json values);

  std::filesystem::path file_;
  Json values_ = Json::object();  // As last read or written.
};

}  // namespace velmor
