#pragma once

#include <optional>
#include <string>

namespace velmor {

/// What keeps the library from showing any web page on this computer, as a sentence for the person. It would
/// end the whole program itself, with the first page. Callable from any thread, which it holds up for some
/// ten milliseconds.
std::optional<std::string> webObstacle();

}  // namespace velmor
