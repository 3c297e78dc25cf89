/*
 * Holds the parts of the JSON conversion that do not depend on a record's type. The writers append
 * to one growing string, while the readers return a checked value or end in `wrongType`.
 */
#include "core/record_json.h"

#include <charconv>
#include <cmath>

#include "core/dates.h"

namespace velmor::detail {
namespace {

using Seconds = std::chrono::duration<double>;
constexpr Clock::Date kReference = std::chrono::sys_days(std::chrono::year(2001) / 1 / 1);
// Within what the clock's type can hold.
constexpr double kFurthest = 200.0 * 365 * 24 * 3600;

}  // namespace

void writeText(std::string& out, std::string_view text) {
  // Printable ASCII without quotes or backslashes needs no escaping; other text takes the slower
  // way through `Json`.
  const auto isPlain = [](char c) { return c >= 0x20 && c < 0x7F && c != '"' && c != '\\'; };
  if (std::ranges::all_of(text, isPlain)) {
    out.append(1, '"').append(text).append(1, '"');
  } else {
    out += Json(text).dump();
  }
}

void writeDate(std::string& out, Clock::Date date, DateForm form) {
  if (form == DateForm::iso) return writeText(out, isoText(date));
  char digits[32];
  const auto end = std::to_chars(std::begin(digits), std::end(digits), Seconds(date - kReference).count());
  out.append(digits, end.ptr);
}

void close(std::string& out, char bracket) {
  // "[1,2," becomes "[1,2]", while an empty list has no comma to drop and becomes "[]".
  if (out.back() == ',') out.pop_back();
  out += bracket;
}

Clock::Date dateFrom(const Json& seconds) {
  if (!seconds.is_number()) wrongType(seconds);
  const auto number = seconds.get<double>();
  // Written as a negation so that NaN fails too. It must come before the conversion below, which
  // could overflow the clock's type.
  if (!(std::abs(number) <= kFurthest)) wrongType(seconds);
  return kReference + std::chrono::round<Clock::Date::duration>(Seconds(number));
}

std::int64_t integerFrom(const Json& json) {
  const auto number = wholeNumber(json);
  if (!number) wrongType(json);
  return *number;
}

double decimalFrom(const Json& json) {
  if (!json.is_number()) wrongType(json);
  return json.get<double>();
}

void wrongType(const Json& json) {
  throw Json::type_error::create(302, std::string("unexpected ") + json.type_name(), &json);
}

}  // namespace velmor::detail
