#pragma once

#include <string>
#include <string_view>

#include "core/text.h"

namespace velmor {

/// The code in what was typed, which may be in groups as it was sent.
inline std::string codeIn(std::string_view typed) { return replaced(typed, "\\s+", ""); }

}  // namespace velmor
