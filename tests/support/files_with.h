#pragma once

#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <vector>

namespace velmor::test {

/// What could be read of the file, which may vanish meanwhile, as those of a process do.
inline std::string contents(const std::filesystem::path& file) {
  std::ostringstream text;
  text << std::ifstream(file).rdbuf();
  return text.str();
}

/// Names of the files below the folder that hold the text.
inline std::vector<std::string> filesWith(const std::string& text, const std::filesystem::path& folder) {
  std::vector<std::string> found;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
    if (!entry.is_regular_file()) continue;
    if (contents(entry.path()).find(text) != std::string::npos) found.push_back(entry.path().filename());
  }
  return found;
}

}  // namespace velmor::test
