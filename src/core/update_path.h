#pragma once

#include <string>
#include <string_view>

namespace velmor {

/// What names a file of a web build, wherever the name comes from: a catalog, an archive, the disk, the page.
namespace UpdatePath {

/// Throws `UpdateFailure::Kind::unsafePath` unless the path is relative, plain and the same on every disk.
/// `allowingWellKnownDirectory` is for a walk over folders, which meets ".well-known" itself.
void validate(std::string_view path, bool allowingWellKnownDirectory = false);

/// Two paths name the same file exactly when their keys are equal.
std::string comparisonKey(std::string_view path);

}  // namespace UpdatePath
}  // namespace velmor
