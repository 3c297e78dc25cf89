#pragma once

#include <charconv>
#include <cstdint>
#include <optional>
#include <string_view>

namespace velmor {

/// The number that the whole text is, with or without a sign.
inline std::optional<std::int64_t> decimalNumber(std::string_view text) {
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  std::int64_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

}  // namespace velmor
