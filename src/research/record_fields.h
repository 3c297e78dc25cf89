#pragma once

#include "core/json.h"

namespace velmor {

/// What a record of the page or the service holds under a key. A value of another type, or a list with any
/// other entry, counts as absent: it gives null, which reads like an empty object or list.
const Json& objectAt(const Json& record, const char* key);
const Json& objectsAt(const Json& record, const char* key);
const Json& textsAt(const Json& record, const char* key);

bool isTextList(const Json& value);

}  // namespace velmor
