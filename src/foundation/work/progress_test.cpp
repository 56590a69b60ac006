#include "foundation/work/progress.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "foundation/controls/key_state.h"

namespace {

using namespace std::chrono_literals;

TEST(Progress, OverallComesFromBytesUntilToldOtherwise) {
  Progress progress;
  EXPECT_EQ(progress.State().overall, -1);
  progress.Total(1000);
  progress.BeginFile(400, 200);
  progress.Percent(50);
  progress.Percent(150);  // no percentage
  EXPECT_EQ(progress.State().overall, 50);
  progress.BeginFile(600, 400);
  EXPECT_EQ(progress.State().overall, 60) << "the old file's percentage must not count for the new one";
  progress.Overall(7);
  EXPECT_EQ(progress.State().overall, 7);
}

TEST(Progress, CancelEndsAPauseAndStays) {
  Progress progress;
  progress.Pause(true);
  bool stopped = false;
  std::stop_callback callback(progress.StopToken(), [&] { stopped = !progress.GoOn(); });
  std::thread window([&] {
    std::this_thread::sleep_for(5ms);
    progress.Cancel();
  });
  EXPECT_FALSE(progress.GoOn());
  window.join();
  EXPECT_TRUE(stopped);
  EXPECT_FALSE(progress.GoOn());
  progress.Restart();
  EXPECT_TRUE(progress.GoOn());
  EXPECT_FALSE(progress.StopToken().stop_requested());
}

TEST(Progress, TheBackgroundIsChosenBeforeTheEndOrNever) {
  auto copy = std::make_shared<Progress>(), pack = std::make_shared<Progress>();
  RunningOperation first(copy), second(pack);
  copy->ToBackground();
  EXPECT_TRUE(ForegroundOperationRuns());
  EXPECT_FALSE(pack->Finish());
  pack->ToBackground();
  EXPECT_FALSE(pack->State().background);
  EXPECT_FALSE(ForegroundOperationRuns());
  EXPECT_TRUE(copy->Finish());
  EXPECT_EQ(RunningOperations(), (std::vector{copy, pack}));
}

TEST(Progress, ReportsCostTheWorkerNextToNothing) {
  Progress progress;
  std::jthread window([&](std::stop_token end) {
    while (!end.stop_requested()) progress.State(), std::this_thread::sleep_for(1ms);
  });
  std::string from = "c:\\folder\\some file that has a long name.txt", to = "d:\\backup\\" + from.substr(3);
  auto start = std::chrono::steady_clock::now();
  for (int i = 0; i < 100'000; ++i) {
    progress.Names(from, to);
    progress.BeginFile(i, 1);
    progress.Percent(100);
    ASSERT_TRUE(progress.GoOn());
  }
  auto took = std::chrono::steady_clock::now() - start;
  // 50 ms in an optimised build on an idle machine; unoptimised, sanitized or busy ones get some room.
  EXPECT_LT(took, 1000ms);
}

TEST(KeyState, ForgetsAndRemembersAtTheRightMoments) {
  KeyState keys;
  keys.KeyDown(16, {});  // Shift itself: some systems tell the state before it
  EXPECT_TRUE(keys.Held().shift);
  keys.KeyDown(27, {.shift = true});
  keys.KeyUp(27, {.shift = true}, true);
  EXPECT_TRUE(keys.Holds(27)) << "a repeated key is still down";
  keys.KeyUp(27, {.shift = true}, false);
  EXPECT_FALSE(keys.Holds(27));
  keys.ButtonDown(MouseButton::Left, {});
  keys.KeyDown(165, {.ctrl = true, .alt = true});
  EXPECT_TRUE(keys.Held().None()) << "AltGr is not Ctrl+Alt";
  EXPECT_TRUE(keys.Holds(MouseButton::Left));
  keys.Clear();
  EXPECT_FALSE(keys.Holds(MouseButton::Left) || keys.Holds(165));
}

}  // namespace
