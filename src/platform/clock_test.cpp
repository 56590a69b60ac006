#include "platform/clock.h"

#include <gtest/gtest.h>

#include <thread>

TEST(Clock, SleepEndsWhenStopped) {
  std::stop_source stop;
  std::jthread stopper([&] { stop.request_stop(); });
  EXPECT_FALSE(Sleep(60'000, stop.get_token()));
  EXPECT_TRUE(Sleep(1));
}
