#include "core/record_json.h"

#include <cmath>

#include "core/dates.h"

namespace velmor::detail {
namespace {

using Seconds = std::chrono::duration<double>;
constexpr Clock::Date kReference = std::chrono::sys_days(std::chrono::year(2001) / 1 / 1);
// Within what the clock's type can hold.
constexpr double kFurthest = 200.0 * 365 * 24 * 3600;

}  // namespace

Json dateJson(Clock::Date date, DateForm form) {
  if (form == DateForm::iso) return isoText(date);
  return Seconds(date - kReference).count();
}

Clock::Date dateFrom(const Json& seconds) {
  if (!seconds.is_number()) wrongType(seconds);
  const auto number = seconds.get<double>();
  if (!(std::abs(number) <= kFurthest)) wrongType(seconds);
  return kReference + std::chrono::round<Clock::Date::duration>(Seconds(number));
}

std::int64_t integerFrom(const Json& json) {
  // A number without a sign is kept in 64 unsigned bits.
  const bool fits = !json.is_number_unsigned() || json.get<std::uint64_t>() <= INT64_MAX;
  if (!json.is_number_integer() || !fits) wrongType(json);
  return json.get<std::int64_t>();
}

void wrongType(const Json& json) {
  throw Json::type_error::create(302, std::string("unexpected ") + json.type_name(), &json);
}

}  // namespace velmor::detail
