/*
 * Checks that ISO timestamps are converted to UTC down to the nanosecond and that incomplete or
 * impossible ones give no value.
 */
#include "core/dates.h"

#include <gtest/gtest.h>

using namespace velmor;
using namespace std::chrono_literals;

TEST(IsoDate, ReadsFractionsAndZones) {
  const Clock::Date noon = std::chrono::sys_days(std::chrono::year(2026) / 1 / 2) + 12h;
  EXPECT_EQ(isoDate("2026-01-02T12:00:00Z"), noon);
  EXPECT_EQ(isoDate("2026-01-02T12:00:00.25Z"), noon + 250ms);
  // 17:30 less the offset of 5:30 is 12:00.
  EXPECT_EQ(isoDate("2026-01-02T17:30:00.000000001+05:30"), noon + 1ns);
  EXPECT_EQ(isoDate("2026-01-01T23:00:00-13:00"), noon);
  // The last two are well formed, but a 64-bit count of nanoseconds from 1970 ends in 2262.
  for (const auto* text : {"2026-01-02T12:00:00", "2026-01-02 12:00:00Z", "2026-02-30T12:00:00Z",
                           "2026-01-02T12:00:00+5:30", "2026-01-02T12:00:00+24:00", "2026-01-02T24:00:00Z",
                           "9999-12-31T23:59:59Z", "0001-01-01T00:00:00Z"}) {
    EXPECT_FALSE(isoDate(text)) << text;
  }
}
