#pragma once

#include <webkit/webkit.h>

#include <initializer_list>
#include <string_view>

namespace velmor {

/// Does without features of the library for which it has no setting, by its own names for them. Traces those
/// that it doesn't know.
void switchOff(WebKitSettings* settings, std::initializer_list<std::string_view> names);

}  // namespace velmor
