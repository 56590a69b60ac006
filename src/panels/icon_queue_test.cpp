#include "panels/icon_queue.h"

#include <gtest/gtest.h>

#include <thread>

namespace {

std::string Taken(IconQueue& queue) {
  std::stop_source stop;
  std::jthread late([&](std::stop_token end) {
    for (int i = 0; i < 20 && !end.stop_requested(); ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    stop.request_stop();
  });
  const auto request = queue.Take(stop.get_token());
  return request ? request->path : "";
}

TEST(IconQueue, ServesBothSidesInTurnAndOnlyWhatIsShown) {
  IconQueue queue;
  queue.ShowRows(0, 7, 10, 20);
  queue.ShowRows(1, 3, 0, 20);
  queue.Request({0, 7, 15, "a"});
  queue.Request({0, 7, 15, "a"});    // once only
  queue.Request({0, 7, 22, "far"});  // scrolled away
  queue.Request({0, 6, 15, "old"});  // of another listing
  queue.Request({0, 7, 9, "b"});
  queue.Request({1, 3, 1, "c"});
  EXPECT_EQ(Taken(queue), "c");
  EXPECT_EQ(Taken(queue), "a");
  EXPECT_EQ(Taken(queue), "b");
  EXPECT_EQ(Taken(queue), "");

  queue.Request({1, 3, 1, "d"});
  {
    IconPause pause(queue);
    EXPECT_EQ(Taken(queue), "");
  }
  EXPECT_EQ(Taken(queue), "d");
}

TEST(DesktopEntryIcon, ReadsTheEntryItself) {
  EXPECT_EQ(DesktopEntryIcon("#c\n[Desktop Entry]\nName=x\nIcon = firefox \r\n[Action]\nIcon=no"), "firefox");
  EXPECT_EQ(DesktopEntryIcon("[Action]\nIcon=no\n"), "");
  EXPECT_EQ(DesktopEntryIcon("[Desktop Entry]\nIcon="), "");
}

}  // namespace
