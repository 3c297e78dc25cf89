#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace velmor {

/// How many characters a reader sees: a letter with its accents counts as one.
std::size_t characterCount(std::string_view text);

/// Whether the whole text matches an ICU regular expression; a line break at the end is not overlooked.
bool matches(std::string_view text, const char* pattern);

/// Without white space and line breaks at both ends.
std::string trimmed(std::string_view text);

}  // namespace velmor
