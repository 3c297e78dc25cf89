/*
 * Decides which file paths an update may use, and gives paths a key for comparing them. `validate`
 * first settles whether the path may have a hidden component, then checks the text as a whole and
 * each component.
 */
#include "core/update_path.h"

#include <algorithm>

#include "core/text.h"
#include "core/update_failure.h"

namespace velmor {
namespace {

constexpr std::size_t kLongestPath = 1024;

bool mayBeHidden(std::string_view path, bool allowingWellKnownDirectory) {
  return path == ".well-known/apple-app-site-association" || path == ".well-known/assetlinks.json" ||
         (allowingWellKnownDirectory && path == ".well-known");
}

bool isSafe(std::string_view path, bool hidden) {
  if (path.size() > kLongestPath || !isUtf8(path) || !isComposed(path) || containsControlCharacters(path) ||
      path.find_first_of("\\:") != std::string_view::npos || asciiLowerCased(path).ends_with(".map")) {
    return false;
  }
  // A slash at either end, a double slash or an empty path gives an empty component and is
  // refused. `hidden` lifts only the rule on leading dots.
  return std::ranges::all_of(split(path, '/'), [&](std::string_view component) {
    return !component.empty() && component != "." && component != ".." &&
           (hidden || !component.starts_with('.'));
  });
}

}  // namespace

void UpdatePath::validate(std::string_view path, bool allowingWellKnownDirectory) {
  if (!isSafe(path, mayBeHidden(path, allowingWellKnownDirectory))) {
    throw UpdateFailure(UpdateFailure::Kind::unsafePath);
  }
}

std::string UpdatePath::comparisonKey(std::string_view path) { return caseFolded(composed(path)); }

}  // namespace velmor
