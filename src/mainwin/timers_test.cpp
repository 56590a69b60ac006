#include "mainwin/timers.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/clock.h"

TEST(WindowTimers, RunOnceWhenTheirTimeHasCome) {
  std::int64_t now = 1000;
  SetClockForTests([&] { return now; }, [](int) {});
  WindowTimers timers;
  std::string ran;
  timers.SetAction(WindowTimer::PathClick, [&] { ran += 'p'; });
  timers.SetAction(WindowTimer::EditedCopies, [&] {
    ran += timers.Pending(WindowTimer::EditedCopies) ? '?' : 'e';
    timers.Start(WindowTimer::EditedCopies, 1000);  // goes on
  });
  EXPECT_EQ(timers.Wait(), -1);

  timers.Start(WindowTimer::EditedCopies, 1000);
  timers.Start(WindowTimer::PathClick, 200);
  timers.Start(WindowTimer::FileTip, 50);
  timers.Stop(WindowTimer::FileTip);
  EXPECT_EQ(timers.Wait(), 200);
  now += 150;
  timers.Run();
  timers.Start(WindowTimer::PathClick, 200);  // begins anew
  now += 100;
  timers.Run();
  EXPECT_EQ(ran, "");
  now += 100;
  timers.Run();
  EXPECT_EQ(ran, "p");
  EXPECT_FALSE(timers.Pending(WindowTimer::PathClick));
  now += 5000;
  EXPECT_EQ(timers.Wait(), 0);
  timers.Run();
  EXPECT_EQ(ran, "pe");
  EXPECT_EQ(timers.Wait(), 1000);
  timers.StopAll();
  EXPECT_EQ(timers.Wait(), -1);
  SetClockForTests({}, {});
}
