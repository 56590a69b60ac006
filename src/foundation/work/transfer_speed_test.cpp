#include "foundation/work/transfer_speed.h"

#include <gtest/gtest.h>

#include "platform/clock.h"

namespace {
class Speed : public testing::Test {
 protected:
  Speed() {
    SetClockForTests([this] { return now; }, [this](int ms) { now += ms, slept += ms; });
  }
  ~Speed() override { SetClockForTests({}, {}); }
  std::int64_t now = 0, slept = 0;
};
}  // namespace

TEST_F(Speed, IsMeasuredOverTheSamplesHeld) {
  TSpeedMeter meter, two(2);
  constexpr std::int64_t kLarge = 5'000'000'000;
  std::int64_t counts[] = {0, kLarge, 4 * kLarge}, rates[] = {0, kLarge, 2 * kLarge},
               pair[] = {0, kLarge, 3 * kLarge};
  for (int i = 0; i < 3; i++) {
    now += 1000;
    EXPECT_EQ(meter.Add(counts[i]), rates[i]);
    EXPECT_EQ(two.Add(counts[i]), pair[i]);
    EXPECT_EQ(meter.Add(9 * kLarge), rates[i]) << "one sample for one moment";
  }
  meter.Shift(-kLarge);
  now += 1000;
  EXPECT_EQ(meter.Add(5 * kLarge), 2 * kLarge);
}

TEST_F(Speed, IsHeldAtTheLimit) {
  TSpeedLimiter limiter;
  for (int i = 0; i < 200; i++) limiter.Throttle(32'000, 32, 0);
  EXPECT_EQ(slept, 200) << "two sleeps for 200 small blocks";

  slept = 0;
  limiter.Throttle(5120, 512, 5120 + 150);
  EXPECT_EQ(slept, 100);
  limiter.Throttle(5120, 512, 5120 + 250);
  EXPECT_EQ(slept, 205);
  limiter.Throttle(5120, 512, 5120 + 250);
  EXPECT_EQ(slept, 335);

  limiter.Throttle(0, 512, 1000);
  std::stop_source stop;
  stop.request_stop();
  limiter.Throttle(1, 1 << 30, 0, stop.get_token());
  EXPECT_EQ(slept, 335) << "no limit, and no sleep once stopped";
}
