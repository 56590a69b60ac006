#include "commands/closing.h"

#include <gtest/gtest.h>

#include "foundation/test_support.h"

TEST(Closing, AsksBeforeAnythingIsLost) {
  const struct {
    OpenWork work;
    std::vector<int> answers;
    bool may;
    int beeps;
  } cases[] = {
      {{}, {}, true, 0},
      {{.foreground = true, .background = 1}, {}, false, 1},
      {{.viewerSearch = true}, {kOk}, false, 1},
      {{.background = 2}, {kNo}, false, 1},
      {{.background = 2}, {kYes}, true, 1},
      {{.background = 1, .openCopies = true}, {kNo}, false, 1},
      {{.background = 1, .openCopies = true}, {kYes, kNo}, false, 2},
      {{.background = 1, .openCopies = true}, {kYes, kYes}, true, 2},
  };
  for (const auto& each : cases) {
    ScriptedHost host;
    for (const int answer : each.answers) host.Answer(answer);
    EXPECT_EQ(MayClose(each.work, host), each.may);
    EXPECT_EQ(host.AnswersLeft(), 0);
    EXPECT_EQ(host.Beeps(), each.beeps);
  }
}
