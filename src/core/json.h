#pragma once

#include <cstdint>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>

namespace velmor {

/// Objects keep their keys sorted, so the same value always gives the same text.
using Json = nlohmann::json;

/// Reads one strict JSON value. Throws `Json::exception`, also for text nested deeper than 512 levels,
/// which no sender of ours produces and which would exhaust the stack of whoever walks the value.
Json parseJson(std::string_view text);

/// A whole number, also one that was written with a fraction of zero; none for any other value.
std::optional<std::int64_t> wholeNumber(const Json& value);

/// The value of a key when it is there with that type; a missing key, null or another type gives none.
std::optional<std::string> optionalText(const Json& object, const char* key);
std::optional<std::int64_t> optionalInteger(const Json& object, const char* key);
std::optional<bool> optionalFlag(const Json& object, const char* key);

}  // namespace velmor
