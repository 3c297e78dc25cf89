#pragma once

#include <regex>
#include <string>

namespace velmor::test {

/// The text with every kind of space as the usual one.
inline std::string withPlainSpaces(const std::string& text) {
  return std::regex_replace(text, std::regex("\u00A0|\u202F"), " ");
}

}  // namespace velmor::test
