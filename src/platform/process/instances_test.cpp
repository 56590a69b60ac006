#include "platform/process/instances.h"

#include <signal.h>
#include <unistd.h>

#include "platform/clock.h"
#include "platform/files/contents.h"
#include "platform/process/environment.h"
#include "platform/process/programs.h"
#include "platform/test_support.h"

class InstancesTest : public PrivateFolders {
 protected:
  std::string WaitFor(std::string_view file) const {
    for (int i = 0; i < 400 && Contents(file) == "<missing>"; ++i) usleep(50'000);
    return Contents(file);
  }
};

// An instance that writes its number, then the paths that arrive, and runs until it is killed.
TEST(Instances, DISABLED_Runs) {
  const std::string place = GetEnv("ZV_PLACE");
  const InstanceAnswer answer = StartInstance({}, true);
  ASSERT_EQ(ReplaceContents(place + ".number", std::to_string(answer.number)), 0);
  Sleep(200);  // requests before this must wait
  OnStartPaths([&](const StartPaths& paths) {
    (void)ReplaceContents(place + ".paths", paths.left + "|" + paths.right + "|" + paths.activation);
  });
  Sleep(60000);
}

TEST_F(InstancesTest, ASecondStartReachesTheFirstAndAKilledOneHindersNobody) {
  Process processes[2];
  for (int i = 0; i < 2; ++i) {
    const std::string name = std::to_string(i);
    SetEnv("ZV_PLACE", At(name));
    ASSERT_EQ(Start(OwnProcess("Instances.DISABLED_Runs"), &processes[i]), 0);
    EXPECT_EQ(WaitFor(name + ".number"), std::to_string(i + 1));
  }
  InstanceAnswer answer = StartInstance({"c:\\a b", "", "token"}, false);
  EXPECT_TRUE(answer.handedOver);
  EXPECT_EQ(answer.number, 2);  // the one that was active last
  EXPECT_EQ(WaitFor("1.paths"), "c:\\a b||token");

  EXPECT_TRUE(OtherInstanceRuns());
  Terminate(processes[0]);
  ASSERT_TRUE(processes[0].Wait(20000));
  answer = StartInstance({}, true);
  EXPECT_FALSE(answer.handedOver);
  EXPECT_EQ(answer.number, 1);
  Terminate(processes[1]);
  ASSERT_TRUE(processes[1].Wait(20000));
  EXPECT_FALSE(OtherInstanceRuns());
  EndInstance();
}
