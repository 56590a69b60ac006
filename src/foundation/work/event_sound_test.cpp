#include "foundation/work/event_sound.h"

#include <sys/stat.h>

#include "foundation/settings.h"
#include "platform/clock.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/test_support.h"

namespace {
class Sounds : public PrivateFolders {
 protected:
  Sounds() : path_(GetEnv("PATH")) {
    Make("pw-play", "#!/bin/sh\n");
    chmod(HostAt("pw-play").c_str(), 0755);
    SetEnv("PATH", HostAt());
    SetClockForTests([this] { return now; }, {});
  }
  ~Sounds() override {
    SetClockForTests({}, {});
    SetEnv("PATH", path_);
    SetSettingsForTests({});
  }
  std::int64_t now = 100'000;

 private:
  std::string path_;
};
}  // namespace

TEST_F(Sounds, OnlyForLongOperationsAndEventsThatHaveOne) {
  Make("done.wav");
  ASSERT_EQ(MainSettings().Set("Sounds", kCopyComplete, HostAt("done.wav")), 0);
  Settings settings;
  settings.soundDelay = 5;
  SetSettingsForTests(settings);
  MarkOperationStart();
  now += 4900;
  EXPECT_FALSE(PlayEventSound(kCopyComplete));
  now += 100;
  EXPECT_TRUE(PlayEventSound(kCopyComplete));
  EXPECT_FALSE(PlayEventSound(kDeleteComplete)) << "none is set";
}
