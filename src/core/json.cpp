#include "core/json.h"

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

}  // namespace

Json parseJson(std::string_view text) {
  if (nestedTooDeep(text)) throw Json::other_error::create(599, "nested too deep", nullptr);
  return Json::parse(text);
}

std::optional<std::string> optionalText(const Json& object, const char* key) {
  const auto found = object.find(key);
  if (found == object.end() || !found->is_string()) return std::nullopt;
  return found->get<std::string>();
}

std::optional<std::int64_t> optionalInteger(const Json& object, const char* key) {
  const auto found = object.find(key);
  if (found == object.end() || !found->is_number()) return std::nullopt;
  if (found->is_number_float()) {
    constexpr double kBeyond = 0x1p63;
    const auto number = found->get<double>();
    if (number != std::trunc(number) || number < -kBeyond || number >= kBeyond) return std::nullopt;
    return static_cast<std::int64_t>(number);
  }
  if (found->is_number_unsigned() && found->get<std::uint64_t>() > INT64_MAX) return std::nullopt;
  return found->get<std::int64_t>();
}

std::optional<bool> optionalFlag(const Json& object, const char* key) {
  const auto found = object.find(key);
  if (found == object.end() || !found->is_boolean()) return std::nullopt;
  return found->get<bool>();
}

}  // namespace velmor
