#include "core/formats.h"

#include <unicode/dtptngen.h>
#include <unicode/numberformatter.h>
#include <unicode/simpletz.h>
#include <unicode/smpdtfmt.h>
#include <unicode/ucurr.h>

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <map>
#include <memory>
#include <stdexcept>
#include <utility>

#include "core/text.h"

namespace velmor {
namespace {

using icu::number::NumberFormatter;
using icu::number::Precision;

void check(UErrorCode status) {
  if (U_FAILURE(status)) throw std::runtime_error(u_errorName(status));
}

std::string utf8(const icu::UnicodeString& text) {
  std::string out;
  return text.toUTF8String(out);
}

/// The variable that counts, as the C library has it.
std::string chosen(const char* category) {
  for (const char* variable : {"LC_ALL", category, "LANG"}) {
    const char* value = std::getenv(variable);
    if (value && *value) return value;
  }
  return "C";
}

icu::Locale localeOf(std::string name) {
  // With its codeset "en_IN.UTF-8" would group the American way.
  const auto codeset = name.find('.');
  if (codeset != std::string::npos) name.erase(codeset, name.find('@', codeset) - codeset);
  if (name.empty() || name == "C" || name == "POSIX") name = "en";
  return icu::Locale::createCanonical(name.c_str());
}

/// The library asks the computer for its time zone only once, and people travel.
icu::SimpleTimeZone zoneAt(Clock::Date date) {
  const auto seconds = std::chrono::system_clock::to_time_t(date);
  std::tm parts{};
  ::tzset();
  ::localtime_r(&seconds, &parts);
  return {static_cast<std::int32_t>(parts.tm_gmtoff * 1000), "local"};
}

icu::SimpleDateFormat newFormat(const std::string& locale, const std::string& parts) {
  UErrorCode status = U_ZERO_ERROR;
  const auto place = localeOf(locale);
  const std::unique_ptr<icu::DateTimePatternGenerator> patterns(
      icu::DateTimePatternGenerator::createInstance(place, status));
  check(status);
  icu::SimpleDateFormat format(patterns->getBestPattern(parts.c_str(), status), place, status);
  check(status);
  return format;
}

std::string written(const std::string& locale, const std::string& parts, Clock::Date date) {
  // To make one takes far longer than to use it, and a list may show thousands of dates.
  thread_local std::map<std::pair<std::string, std::string>, icu::SimpleDateFormat> known;
  auto found = known.find({locale, parts});
  if (found == known.end()) found = known.emplace(std::pair(locale, parts), newFormat(locale, parts)).first;
  icu::SimpleDateFormat& format = found->second;
  format.setTimeZone(zoneAt(date));
  const std::chrono::duration<double, std::milli> since = date.time_since_epoch();
  icu::UnicodeString text;
  return utf8(format.format(since.count(), text));
}

}  // namespace

Formats::Locales Formats::ofDesktop() {
  return {chosen("LC_NUMERIC"), chosen("LC_MONETARY"), chosen("LC_TIME")};
}

std::string Formats::number(std::int64_t count) const {
  UErrorCode status = U_ZERO_ERROR;
  const auto text =
      NumberFormatter::withLocale(localeOf(locales_.numbers)).formatInt(count, status).toString(status);
  check(status);
  return utf8(text);
}

std::string Formats::number(double amount) const {
  UErrorCode status = U_ZERO_ERROR;
  const auto text = NumberFormatter::withLocale(localeOf(locales_.numbers))
                        .precision(Precision::maxFraction(3))
                        .formatDouble(amount, status)
                        .toString(status);
  check(status);
  return utf8(text);
}

std::string Formats::size(std::int64_t bytes, double step) const {
  struct Unit {
    icu::MeasureUnit unit;
    int decimals;
  };
  const Unit units[] = {{icu::MeasureUnit::getByte(), 0},
                        {icu::MeasureUnit::getKilobyte(), 0},
                        {icu::MeasureUnit::getMegabyte(), 1},
                        {icu::MeasureUnit::getGigabyte(), 2},
                        {icu::MeasureUnit::getTerabyte(), 2}};
  const auto* unit = std::begin(units);
  auto amount = static_cast<double>(bytes);
  for (; amount >= step && unit + 1 != std::end(units); ++unit) amount /= step;
  UErrorCode status = U_ZERO_ERROR;
  const auto text = NumberFormatter::withLocale(localeOf(locales_.numbers))
                        .unit(unit->unit)
                        .unitWidth(unit == units ? UNUM_UNIT_WIDTH_FULL_NAME : UNUM_UNIT_WIDTH_SHORT)
                        .precision(Precision::maxFraction(unit->decimals))
                        .roundingMode(UNUM_ROUND_HALFUP)
                        .formatDouble(amount, status)
                        .toString(status);
  check(status);
  return utf8(text);
}

std::optional<std::string> Formats::money(std::int64_t minorUnits, const std::string& currency) const {
  if (!matches(currency, "[A-Za-z]{3}")) return std::nullopt;
  UErrorCode status = U_ZERO_ERROR;
  auto code = icu::UnicodeString::fromUTF8(currency).toUpper(icu::Locale::getRoot());
  const icu::CurrencyUnit unit(code.getTerminatedBuffer(), status);
  const int decimals = ucurr_getDefaultFractionDigits(unit.getISOCurrency(), &status);
  const auto amount = std::to_string(minorUnits) + "E-" + std::to_string(decimals);
  const auto text =
      NumberFormatter::withLocale(localeOf(locales_.money))
          .unit(unit)
          .precision(
              Precision::currency(UCURR_USAGE_STANDARD).trailingZeroDisplay(UNUM_TRAILING_ZERO_HIDE_IF_WHOLE))
          .formatDecimal(amount, status)
          .toString(status);
  check(status);
  return utf8(text);
}

std::string Formats::date(Clock::Date date) const { return written(locales_.dates, "yMMMd", date); }
std::string Formats::dateAndTime(Clock::Date date) const { return written(locales_.dates, "yMMMdjm", date); }

}  // namespace velmor
