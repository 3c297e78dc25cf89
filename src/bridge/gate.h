#pragma once

#include <optional>
#include <string_view>

#include "core/url.h"

namespace velmor {

/// Whether a call of the page may go on to the dispatcher. Only the main frame of our own web build may call,
/// and only what the list names; being let through does not mean that the method is served.
bool allowsBridgeCall(std::string_view plugin, std::string_view method, bool isMainFrame,
                      const std::optional<Url>& url);

}  // namespace velmor
