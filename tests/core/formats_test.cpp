/*
 * Checks how numbers, byte sizes, money and dates are written for a locale. A Formats object is
 * built from three locale names or, without arguments, from the environment, so tests set the
 * variables first. Those settings outlive the test that makes them, since nothing restores them.
 */
#include "core/formats.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "core/dates.h"
#include "support/plain_spaces.h"

using namespace velmor;
using namespace velmor::test;

TEST(Formats, WriteAsTheCountryDoes) {
  // 19:00 UTC is 00:30 on the next day in Kolkata, so the expected texts say 15 March.
  setenv("TZ", "Asia/Kolkata", 1);
  struct Country {
    const char* locale;
    std::string written;
  };
  const Country countries[] = {
      {"en_IN.UTF-8",
       "12,50,000 25.5 0 bytes 1.29 GB 1.2 GB ₹499 ₹499.50 JP¥49,900 15 Mar 2026 15 Mar 2026, 12:30 am"},
      {"en_US",
       "1,250,000 25.5 0 bytes 1.29 GB 1.2 GB ₹499 ₹499.50 ¥49,900 Mar 15, 2026 Mar 15, 2026, 12:30 AM"},
      {"de_DE@euro",
       "1.250.000 25,5 0 Byte 1,29 GB 1,2 GB 499 ₹ 499,50 ₹ 49.900 ¥ 15. März 2026 15. März 2026, 00:30"},
      {"C", "1,250,000 25.5 0 bytes 1.29 GB 1.2 GB ₹499 ₹499.50 ¥49,900 Mar 15, 2026 Mar 15, 2026, 12:30 AM"},
  };
  const auto date = *isoDate("2026-03-14T19:00:00Z");
  for (const auto& [locale, expected] : countries) {
    const Formats formats({locale, locale, locale});
    std::string written;
    // The same byte count gives 1.29 GB in bytes() (divided by 10^9) and 1.2 GB in storage()
    // (divided by 2^30). Money comes in the smallest unit: 49'900 is ₹499, but ¥49,900 since the
    // yen has none.
    for (const auto& piece : {formats.number(std::int64_t{1'250'000}), formats.number(25.5), formats.bytes(0),
                              formats.bytes(1'288'490'189), formats.storage(1'288'490'189),
                              *formats.money(49'900, "inr"), *formats.money(49'950, "INR"),
                              *formats.money(49'900, "JPY"), formats.date(date), formats.dateAndTime(date)}) {
      written += (written.empty() ? "" : " ") + withPlainSpaces(piece);
    }
    EXPECT_EQ(written, expected) << locale;
  }
}

TEST(Formats, FollowTheDesktopInEachOfTheThree) {
  setenv("LANG", "en_US.UTF-8", 1);
  setenv("LC_NUMERIC", "de_DE.UTF-8", 1);
  setenv("LC_MONETARY", "en_IN.UTF-8", 1);
  setenv("LC_MESSAGES", "fr_FR.UTF-8", 1);
  unsetenv("LC_ALL");
  unsetenv("LC_TIME");
  // Each call builds a new Formats, which reads the variables as they are now.
  EXPECT_EQ(Formats().number(std::int64_t{1'250'000}), "1.250.000");
  EXPECT_EQ(Formats().money(125'000'000, "INR"), "₹12,50,000");
  // LC_TIME is unset, so the date falls back to LANG.
  EXPECT_EQ(Formats().date(*isoDate("2026-03-14T12:00:00Z")), "Mar 14, 2026");
  // LC_ALL overrides LC_NUMERIC, so the German grouping goes.
  setenv("LC_ALL", "POSIX", 1);
  EXPECT_EQ(Formats().number(std::int64_t{1'250'000}), "1,250,000");
}

TEST(Formats, FollowTheTimeZoneOfThePlace) {
  const Formats formats({"en_US", "en_US", "en_US"});
  const auto written = [&](const char* zone, const char* date) {
    setenv("TZ", zone, 1);
    // The zone is read at each call, not when formats was built.
    return withPlainSpaces(formats.dateAndTime(*isoDate(date)));
  };
  EXPECT_EQ(written("Asia/Kolkata", "2026-03-14T19:00:00Z"), "Mar 15, 2026, 12:30 AM");
  EXPECT_EQ(written("Europe/London", "2026-03-14T19:00:00Z"), "Mar 14, 2026, 7:00 PM");
  EXPECT_EQ(written("Europe/London", "2026-07-14T19:00:00Z"), "Jul 14, 2026, 8:00 PM");
}

TEST(Formats, MakeNoMoneyOfOddCurrencies) {
  // Length alone does not decide: "€" and "eu " are three bytes each, yet neither is three
  // letters.
  for (const auto* currency : {"", "EU", "EURO", "E1R", "€", "eu "}) {
    EXPECT_EQ(Formats().money(100, currency), std::nullopt) << currency;
  }
}
