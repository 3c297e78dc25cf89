/*
 * Reads fields of a record by the kind of value expected. A field that is missing or of another
 * kind gives null instead of an exception, so callers can loop over the result or ask its size
 * without checking first.
 */
#include "research/record_fields.h"

#include <algorithm>

namespace velmor {
namespace {

const Json& valueAt(const Json& record, const char* key, bool (*fits)(const Json&)) {
  // Lives as long as the program, so a reference to it stays valid; other results refer into
  // `record` and last only as long as it does.
  static const Json kAbsent;
  const auto found = record.find(key);
  return found != record.end() && fits(*found) ? *found : kAbsent;
}

bool isObject(const Json& value) { return value.is_object(); }
// An empty list fits, but a single entry of another kind makes the whole list count as absent.
bool isObjectList(const Json& value) { return value.is_array() && std::ranges::all_of(value, isObject); }

}  // namespace

const Json& objectAt(const Json& record, const char* key) { return valueAt(record, key, isObject); }
const Json& objectsAt(const Json& record, const char* key) { return valueAt(record, key, isObjectList); }
const Json& textsAt(const Json& record, const char* key) { return valueAt(record, key, isTextList); }

bool isTextList(const Json& value) {
  return value.is_array() && std::ranges::all_of(value, [](const Json& entry) { return entry.is_string(); });
}

}  // namespace velmor
