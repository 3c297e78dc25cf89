#pragma once

#include <string>

#include "core/json.h"

namespace velmor::SCCSavedPresentation {

/// A saved capture as plain text for a person to read; every capture gives one. No state; any thread.
std::string text(const Json& capture, const std::string& title);

}  // namespace velmor::SCCSavedPresentation
