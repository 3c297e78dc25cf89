/*
 * Turns dates into ISO text and back. Reading goes in steps: the pattern fixes the form, the
 * ranges are checked, the zone is taken off to reach UTC, and the fraction is added last.
 */
#include "core/dates.h"

#include <cstdio>
#include <ctime>
#include <regex>

namespace velmor {

std::string isoText(Clock::Date date) {
  // Rounds down, so a date before 1970 with a fraction also gets the second it lies in.
  const std::time_t seconds = std::chrono::floor<std::chrono::seconds>(date).time_since_epoch().count();
  std::tm parts{};
  gmtime_r(&seconds, &parts);
  char text[32];
  return {text, std::strftime(text, sizeof text, "%Y-%m-%dT%H:%M:%SZ", &parts)};
}

std::optional<Clock::Date> isoDate(std::string_view text) {
  static const std::regex form(
      R"((\d{4})-(\d\d)-(\d\d)T(\d\d):(\d\d):(\d\d)(?:\.(\d{1,9}))?(?:Z|([+-])(\d\d):(\d\d)))");
  std::cmatch parts;
  if (!std::regex_match(text.begin(), text.end(), parts, form)) return std::nullopt;
  // Groups left out, such as the zone after "Z", count as 0.
  const auto number = [&](int index) { return parts[index].matched ? std::stoi(parts[index].str()) : 0; };
  const auto day = std::chrono::year(number(1)) / number(2) / number(3);
  // Second 60 is let through for leap seconds: 23:59:60 becomes midnight of the next day.
  if (!day.ok() || number(4) > 23 || number(5) > 59 || number(6) > 60 || number(9) > 23 || number(10) > 59) {
    return std::nullopt;
  }
  const auto time = [&](int hours, int minutes) {
    return std::chrono::hours(number(hours)) + std::chrono::minutes(number(minutes));
  };
  const auto ahead = parts[8] == "-" ? -time(9, 10) : time(9, 10);
  // Still counted in whole seconds, which hold the year 9999; nanoseconds would overflow before
  // the range is checked. As for the zone, 10:00+05:30 is 04:30 UTC.
  const auto second = std::chrono::sys_days(day) + time(4, 5) - ahead + std::chrono::seconds(number(6));
  // Services write "never" as the last day of the year 9999.
  if (second <= std::chrono::ceil<std::chrono::seconds>(Clock::Date::min()) ||
      second >= std::chrono::floor<std::chrono::seconds>(Clock::Date::max())) {
    return std::nullopt;
  }
  auto fraction = parts[7].str();
  // Filled up to nine digits, the fraction reads as nanoseconds: "25" becomes 250,000,000.
  fraction.resize(9, '0');
  return second + std::chrono::nanoseconds(std::stoi(fraction));
}

}  // namespace velmor
