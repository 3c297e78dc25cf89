#pragma once

#include <filesystem>
#include <string>

namespace velmor {

/// The type that a web page expects for a file of this name. A table of ours, because the system's answer
/// depends on what is installed, and a page refuses scripts and styles of a wrong type.
std::string mimeType(const std::filesystem::path& file);

}  // namespace velmor
