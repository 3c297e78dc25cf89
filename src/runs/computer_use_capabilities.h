#pragma once

#include "core/json.h"

namespace velmor {

/// What this program can do for the page on outside sites. `catalog` is what the service offers, or null when
/// it can't be asked or speaks of it in another way: then the program tells what it knows itself. `connected`
/// tells whether a login for the research site is saved. Any thread.
Json computerUseCapabilities(const Json& catalog, bool connected);

}  // namespace velmor
