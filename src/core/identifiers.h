#pragma once

#include <string>
#include <string_view>

namespace velmor {

/// A random UUID in its 36-character upper-case form.
std::string newUuid();
/// The 36-character form, in either case.
bool isUuid(std::string_view text);
/// 64 lower-case hexadecimal digits, as every SHA-256 is written here.
bool isSha256Hex(std::string_view text);

}  // namespace velmor
