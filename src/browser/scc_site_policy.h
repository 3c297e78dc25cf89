#pragma once

#include <webkit/webkit.h>

#include <cstdint>
#include <string>

namespace velmor {

/// What the pages of the research browser may do. An address is empty for a window that opens blank.
/// `awaitsPDF` tells that somebody waits for the PDF of a judgement. No state.
namespace SCCSitePolicy {

enum class Verdict { refuse, allow, download, openOutside };

/// For the page of a tab and for each frame in it; `clicked` tells a link that a person followed.
Verdict navigation(const std::string& url, bool clicked, bool awaitsPDF);

struct Response {
  static Response of(WebKitURIResponse* response);
  bool isTooLarge() const;

  std::string url;
  /// Negative when nobody said.
  std::int64_t length = -1;
  std::string mimeType;
  /// Whether a tab can show it.
  bool showable = true;
};
Verdict response(const Response& response, bool awaitsPDF);

/// Whether the site may open such a window, if there is room for one more.
bool mayOpenWindow(const std::string& url, bool awaitsPDF);

}  // namespace SCCSitePolicy
}  // namespace velmor
