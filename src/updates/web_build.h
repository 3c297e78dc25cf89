#pragma once

#include <gio/gio.h>

#include <cstddef>
#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/bytes.h"
#include "core/task.h"
#include "platform/gobject.h"

namespace velmor {

/// A file of the web build for one answer to the page.
struct WebFile {
  std::string mimeType;
  std::size_t length = 0;
  Ref<GInputStream> body;

  /// All headers of the answer, type and length included.
  std::vector<std::pair<std::string, std::string>> headers() const;
};

/// A web build whose every file is the one that the build's own list names. Only those are served, as they
/// were when they were checked: a newer version of the program may be installed over them while the page
/// runs.
class WebBuild {
 public:
  /// Checks the build below `root` with all cores. Throws `UpdateFailure`, also for what cannot be read.
  static Task<std::shared_ptr<const WebBuild>> verify(std::filesystem::path root);

  /// The file for a request of the page; "index.html" for the routes of the page's own router. Throws for
  /// everything else: what failed is not for the page to know.
  WebFile serve(std::string_view method, std::string_view url) const;

  /// What a listed file holds, for the program's own use. Throws `UpdateFailure::incomplete` for any other.
  const Bytes& file(const std::string& path) const;

 private:
  explicit WebBuild(std::map<std::string, Bytes> files) : files_(std::move(files)) {}

  std::map<std::string, Bytes> files_;  // By their paths.
};

}  // namespace velmor
