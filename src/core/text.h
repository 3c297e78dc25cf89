#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace velmor {

/// Text is UTF-8 everywhere; no rule here depends on the user's language.

bool isUtf8(std::string_view text);
/// Characters as a person counts them: a letter with its accents, or a whole emoji, is one.
std::size_t characterCount(std::string_view text);
bool isLongerThan(std::string_view text, std::size_t characters);
/// The whole text when it has no more.
std::string_view firstCharacters(std::string_view text, std::size_t count);
/// Line breaks, tabs and NUL, but also what no one sees: zero-width and direction marks.
bool containsControlCharacters(std::string_view text);

/// Normalization Form C.
bool isComposed(std::string_view text);
std::string composed(std::string_view text);
/// Equal for texts that differ only in letter case.
std::string caseFolded(std::string_view text);
std::string lowerCased(std::string_view text);
/// For names that are ASCII by definition, such as schemes and hosts.
std::string asciiLowerCased(std::string_view text);
/// A name as services write it, for a person to read: "given_name" becomes "Given Name".
std::string readableName(std::string_view name);

/// Whether the whole text matches an ICU regular expression; a line break at the end is not overlooked.
bool matches(std::string_view text, const char* pattern);
/// With this text in place of every match of an ICU regular expression.
std::string replaced(std::string_view text, const char* pattern, const char* replacement);
/// The longest beginning of whole characters that takes at most so many bytes.
std::string_view beginning(std::string_view text, std::size_t maximumBytes);
/// Without white space and line breaks at both ends.
std::string trimmed(std::string_view text);
/// With one space in place of every run of white space and line breaks, and none at the ends.
std::string singleSpaced(std::string_view text);
/// The pieces between separators, empty ones included.
std::vector<std::string_view> split(std::string_view text, char separator);

}  // namespace velmor
