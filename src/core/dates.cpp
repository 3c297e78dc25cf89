#include "core/dates.h"

#include <cstdio>
#include <ctime>
#include <regex>

namespace velmor {

std::string isoText(Clock::Date date) {
  const std::time_t seconds = std::chrono::floor<std::chrono::seconds>(date).time_since_epoch().count();
  std::tm parts{};
  gmtime_r(&seconds, &parts);
  char text[32];
  return {text, std::strftime(text, sizeof text, "%Y-%m-%dT%H:%M:%SZ", &parts)};
}

std::optional<Clock::Date> isoDate(std::string_view text) {
  static const std::regex form(R"((\d{4})-(\d\d)-(\d\d)T(\d\d):(\d\d):(\d\d)(\.\d{1,9})?Z)");
  std::cmatch parts;
  if (!std::regex_match(text.begin(), text.end(), parts, form)) return std::nullopt;
  const auto number = [&](int index) { return std::stoi(parts[index].str()); };
  const auto day = std::chrono::year(number(1)) / number(2) / number(3);
  if (!day.ok() || number(4) > 23 || number(5) > 59 || number(6) > 60) return std::nullopt;
  const auto fraction = std::chrono::duration<double>(parts[7].matched ? std::stod("0" + parts[7].str()) : 0);
  return std::chrono::sys_days(day) + std::chrono::hours(number(4)) + std::chrono::minutes(number(5)) +
         std::chrono::seconds(number(6)) + std::chrono::duration_cast<Clock::Date::duration>(fraction);
}

}  // namespace velmor
