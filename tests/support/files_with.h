#pragma once

#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

namespace velmor::test {

/// Names of the files below the folder that hold the text.
inline std::vector<std::string> filesWith(const std::string& text, const std::filesystem::path& folder) {
  std::vector<std::string> found;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
    if (!entry.is_regular_file()) continue;
    std::ifstream file(entry.path());
    const std::string content(std::istreambuf_iterator(file), {});
    if (content.find(text) != std::string::npos) found.push_back(entry.path().filename());
  }
  return found;
}

}  // namespace velmor::test
