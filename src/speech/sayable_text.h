#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace velmor {

/// The sentences of a text in words that an English voice can say, as ASCII. Runs without white space are cut
/// off after 60 characters, because longer ones, such as a form's dotted line, make the voice overwrite
/// memory.
std::vector<std::string> sayableSentences(std::string_view text);

}  // namespace velmor
