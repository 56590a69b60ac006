#include "panels/drawing/icon_queue.h"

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
  queue.ShowRows(kRight, 7, 10, 20);
  queue.ShowRows(kLeft, 3, 0, 20);
  queue.Request({kRight, 7, 15, "a"});
  queue.Request({kRight, 7, 15, "a"});    // once only
  queue.Request({kRight, 7, 22, "far"});  // scrolled away
  queue.Request({kRight, 6, 15, "old"});  // of another listing
  queue.Request({kRight, 7, 9, "b"});
  queue.Request({kLeft, 3, 1, "c"});
  EXPECT_EQ(Taken(queue), "c");
  EXPECT_EQ(Taken(queue), "a");
  EXPECT_EQ(Taken(queue), "b");
  EXPECT_EQ(Taken(queue), "");

  queue.Request({kLeft, 3, 1, "d"});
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
