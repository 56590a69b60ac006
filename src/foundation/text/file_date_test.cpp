#include "foundation/text/file_date.h"

#include <gtest/gtest.h>

TEST(FileDate, ExactTimesDecideWhereBothAreKnown) {
  constexpr FileTime kSecond = 1'000'000'000, kHour = 3600 * kSecond, kNoon = 1'600'000'000 * kSecond;
  const DosTime local = PackDosTime({2020, 9, 13, 12}), later = PackDosTime({2020, 9, 13, 13});
  const struct {
    FileDate a, b;
    bool oneHourDif;
    FileTime tolerance;
    int order;
  } cases[] = {
      {{local, kNoon}, {later, kNoon - kHour}, false, 0, 1},  // the clock was set back
      {{local, kNoon}, {later}, false, 0, -1},
      {{local, kNoon}, {local, kNoon + kHour}, true, 0, 0},
      {{local, kNoon}, {local, kNoon + 2 * kSecond}, false, kFatStep, 0},
      {{local, kNoon}, {local, kNoon + kSecond}, false, 0, -1},
      {{local, kNoon}, {local, kNoon + kSecond - 1}, false, 0, 0},  // a TAR keeps whole seconds
      {{local, kNoon + 123'456'789}, {local, kNoon + 123'456'700}, false, 0, 0},
      {{local, kNoon + 123'456'789}, {local, kNoon + 123'456'788}, false, 0, 1},
      {{local, INT64_MAX}, {local, INT64_MIN + 1}, false, 0, 1},
  };
  for (const auto& c : cases)
    EXPECT_EQ(CompareFileDates(c.a, c.b, c.oneHourDif, c.tolerance), c.order) << &c - cases;
}
