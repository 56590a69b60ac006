#include "foundation/text/unix_time.h"

#include <gtest/gtest.h>

#include "foundation/text/test_support.h"

namespace {
constexpr std::int64_t kSummer = 1057000000, kWinter = 1070000000;  // 2003-06-30 and 2003-11-28
}  // namespace

TEST(UnixTime, DosTimesFollowTheHostsRules) {
  for (const char* zone : {"CET-1CEST,M3.5.0,M10.5.0/3", "NZST-12NZDT,M9.5.0,M4.1.0/3", "UTC0"}) {
    const TimeZone there(zone);
    for (std::int64_t time : {kSummer, kWinter})
      EXPECT_EQ(PackedToFileTime(UnixToDosTime(time)) / 1'000'000'000, time) << zone;
  }
  const TimeZone berlin("CET-1CEST,M3.5.0,M10.5.0/3");
  EXPECT_EQ(GetTimeZoneBias(kSummer), -120);
  EXPECT_EQ(GetTimeZoneBias(kSummer, false), -60);
  EXPECT_EQ(UnpackDosTime(UnixToDosTime(kSummer)).Hour,
            UnpackDosTime(UnixToDosTime(kSummer, false)).Hour + 1);
}

TEST(UnixTime, TimesOutsideTheRangeAreStillDates) {
  for (std::int64_t time : {std::int64_t{0}, std::int64_t{-5}, std::int64_t{1} << 60})
    EXPECT_TRUE(HasDate(UnixToDosTime(time))) << time;
}
