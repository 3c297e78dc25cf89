#include "core/json.h"

#include <charconv>
#include <cmath>

namespace velmor {
namespace {

constexpr int kDeepest = 512;

bool nestedTooDeep(std::string_view text) {
  int depth = 0;
  bool inText = false;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (inText) {
      if (c == '\\') ++i;
      if (c == '"') inText = false;
    } else if (c == '"') {
      inText = true;
    } else if (c == '{' || c == '[') {
      if (++depth > kDeepest) return true;
    } else if (c == '}' || c == ']') {
      --depth;
    }
  }
  return false;
}

/// The number in an escape like "\u00E9" at this place; 0 for anything else.
unsigned escapedAt(std::string_view text, std::size_t place) {
  constexpr std::size_t kLength = 6;
  if (text.size() < place + kLength || text.substr(place, 2) != "\\u") return 0;
  unsigned number = 0;
  std::from_chars(text.data() + place + 2, text.data() + place + kLength, number, 16);
  return number;
}

/// Has the sign for an unreadable character in place of every escaped half of one.
std::string withoutHalfCharacters(std::string text) {
  const auto isFirst = [](unsigned number) { return number >= 0xD800 && number < 0xDC00; };
  const auto isSecond = [](unsigned number) { return number >= 0xDC00 && number < 0xE000; };
  for (auto place = text.find('\\'); place != std::string::npos; place = text.find('\\', place + 2)) {
    const auto number = escapedAt(text, place);
    if (isFirst(number) && isSecond(escapedAt(text, place + 6))) {
      place += 6;
    } else if (isFirst(number) || isSecond(number)) {
      text.replace(place + 2, 4, "FFFD");
    }
  }
  return text;
}

}  // namespace

Json parseJson(std::string_view text) {
  if (nestedTooDeep(text)) throw Json::other_error::create(599, "nested too deep", nullptr);
  try {
    return Json::parse(text);
  } catch (const Json::parse_error&) {
    // JavaScript counts an emoji as two, and so cuts texts in the middle of one.
    const auto whole = withoutHalfCharacters(std::string(text));
    if (whole == text) throw;
    return Json::parse(whole);
  }
}

std::optional<std::int64_t> wholeNumber(const Json& value) {
  if (value.is_number_float()) {
    constexpr double kBeyond = 0x1p63;
    const auto number = value.get<double>();
    if (number != std::trunc(number) || number < -kBeyond || number >= kBeyond) return std::nullopt;
    return static_cast<std::int64_t>(number);
  }
  // A number without a sign is kept in 64 unsigned bits.
  const bool fits = !value.is_number_unsigned() || value.get<std::uint64_t>() <= INT64_MAX;
  if (!value.is_number_integer() || !fits) return std::nullopt;
  return value.get<std::int64_t>();
}

std::optional<std::string> optionalText(const Json& object, const char* key) {
  const auto found = object.find(key);
  if (found == object.end() || !found->is_string()) return std::nullopt;
  return found->get<std::string>();
}

std::optional<std::int64_t> optionalInteger(const Json& object, const char* key) {
  const auto found = object.find(key);
  return found == object.end() ? std::nullopt : wholeNumber(*found);
}

std::optional<bool> optionalFlag(const Json& object, const char* key) {
  const auto found = object.find(key);
  if (found == object.end() || !found->is_boolean()) return std::nullopt;
  return found->get<bool>();
}

}  // namespace velmor
