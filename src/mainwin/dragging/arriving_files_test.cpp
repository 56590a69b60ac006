#include "mainwin/dragging/arriving_files.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "platform/files/file.h"
#include "platform/test_support.h"

namespace {

using ArrivingFiles = PrivateFolders;

TEST_F(ArrivingFiles, ANameNeverLeavesTheFolder) {
  for (const char* name : {"a.txt", "/etc/a.txt", "../../a.txt", "b/a.txt", "../a.txt/."})
    EXPECT_EQ(PathForArriving(At("in"), name), At("in\\a.txt")) << name;
  for (const char* name : {"", ".", "..", "/"}) EXPECT_EQ(PathForArriving(At("in"), name), "") << name;
}

TEST_F(ArrivingFiles, AFileIsTakenWhenItsWriterHasClosedIt) {
  MakeFolder("in");
  std::thread writer([&] {
    constexpr std::chrono::milliseconds kPause{600};
    std::this_thread::sleep_for(kPause);  // the drop has long been answered
    File file;
    ASSERT_EQ(file.Open(At("in\\a.txt"), Access::Write, How::CreateNew), 0);
    ASSERT_EQ(file.Write("one", 3), 0);
    std::this_thread::sleep_for(kPause);  // a slow connection
    ASSERT_EQ(file.Write("two", 3), 0);
    ASSERT_EQ(file.Close(), 0);
  });
  Progress progress;
  EXPECT_EQ(WaitForArriving(At("in"), progress), std::vector{At("in\\a.txt")});
  EXPECT_EQ(Contents("in\\a.txt"), "onetwo");
  writer.join();
}

}  // namespace
