#pragma once

#include "core/json.h"

namespace velmor::test {

/// The record with another value at this path, or without one when it is null.
inline Json with(Json record, const char* path, const Json& value = nullptr) {
  const Json::json_pointer place(path);
  record[place] = value;
  if (value.is_null()) record[place.parent_pointer()].erase(place.back());
  return record;
}

}  // namespace velmor::test
