#pragma once

#include <gio/gio.h>

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

#include "core/task.h"
#include "platform/gobject.h"

namespace velmor {

/// A file of the web build on its way to the page.
struct WebFile {
  std::string mimeType;
  std::int64_t length = 0;
  Ref<GInputStream> body;
  /// All response headers, `Content-Type` and `Content-Length` included.
  std::vector<std::pair<std::string, std::string>> headers() const;
};

/// A web build on disk whose every file is the one its list names. Only those files are served.
class WebBuild {
 public:
  /// Checks the build below `root` on all cores; the session may have moved on meanwhile. Throws
  /// `UpdateFailure`, also when a file is missing or cannot be read.
  static Task<std::shared_ptr<const WebBuild>> verify(std::filesystem::path root);

  /// The file for a request of the page, "index.html" for its own routes. Whatever may not be served fails
  /// with `OfflineError::unauthorized` or, for a path no build may hold, `UpdateFailure`.
  WebFile serve(std::string_view method, std::string_view url) const;

 private:
  std::filesystem::path root_;
  std::unordered_set<std::string> paths_;
};

}  // namespace velmor
