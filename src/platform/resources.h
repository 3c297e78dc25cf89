#pragma once

#include <filesystem>
#include <string_view>

namespace velmor {

/// Where a file or folder that ships with the program lies, such as "Web". Found from the place of the
/// running program alone, so nothing outside can put another in its stead. It may be missing.
std::filesystem::path resource(std::string_view name);

}  // namespace velmor
