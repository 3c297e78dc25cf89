#pragma once

#include <gio/gio.h>

#include <cstddef>
#include <filesystem>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/task.h"
#include "platform/gobject.h"

namespace velmor {

/// A file of the web build, read whole, for one answer to the page.
struct WebFile {
  std::string mimeType;
  std::size_t length = 0;
  Ref<GInputStream> body;

  /// All headers of the answer, type and length included.
  std::vector<std::pair<std::string, std::string>> headers() const;
};

/// A web build on disk whose every file is the one that the build's own list names. Only those are served.
class WebBuild {
 public:
  /// Checks the build below `root` with all cores. Throws `UpdateFailure`, also for what cannot be read.
  static Task<std::shared_ptr<const WebBuild>> verify(std::filesystem::path root);

  /// The file for a request of the page; "index.html" for the routes of the page's own router. Throws for
  /// everything else: what failed is not for the page to know. Any thread, but it waits for the disk, so call
  /// it on a worker.
  WebFile serve(std::string_view method, std::string_view url) const;

  /// Where a listed file lies, for the program's own use. Throws `UpdateFailure::incomplete` for any other.
  std::filesystem::path file(const std::string& path) const;

 private:
  WebBuild(std::filesystem::path root, std::set<std::string> paths)
      : root_(std::move(root)), paths_(std::move(paths)) {}

  std::filesystem::path root_;
  std::set<std::string> paths_;
};

}  // namespace velmor
