/*
 * Lower-cases a URL's path and cuts it at slashes: "/Api//Docs/" gives "api" and "docs", a missing
 * path nothing.
 */
#include "content/path_segments.h"

#include "core/text.h"

namespace velmor {

std::vector<std::string> pathSegments(const Url& url) {
  const auto path = asciiLowerCased(url.path().value_or(""));
  std::vector<std::string> segments;
  for (const auto piece : split(path, '/')) {
    if (!piece.empty()) segments.emplace_back(piece);
  }
  return segments;
}

}  // namespace velmor
