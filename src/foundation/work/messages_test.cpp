#include "foundation/work/messages.h"

#include <gtest/gtest.h>

#include <thread>
#include <utility>
#include <vector>

namespace {

class Messages : public testing::Test {
 protected:
  Messages() {  // without what earlier tests have posted to nobody
    SetMessageReceiver({}, {});
  }
  ~Messages() override {
    SetMessageReceiver({}, {});
    AnswerEverythingWithCancel(false);
  }
};

TEST_F(Messages, WaitingRereadsAreMergedWhereNothingIsLost) {
  std::vector<std::int64_t> seen;
  SetMessageReceiver([&](const Message& m) { seen.push_back(m.a); }, [] {});
  const int leftServer = kRereadConnections | kRereadLeft, rightServer = kRereadConnections | kRereadRight;
  for (const int flags : {+kRereadLeft, +kRereadRight, leftServer, rightServer, +kRereadDriveBars})
    PostToMainWindow({UM_REREADPANELS, flags});
  DeliverMessages();
  decltype(seen) expected = {kRereadLeft | kRereadRight | kRereadDriveBars, leftServer, rightServer};
  EXPECT_EQ(seen, expected);
}

TEST_F(Messages, ALoopInsideAHandlerDeliversTheNextOnes) {
  bool woken = false;  // as an event loop, which needs one wake for any number of messages
  auto loop = [&] {
    while (std::exchange(woken, false)) DeliverMessages();
  };
  std::vector<std::int64_t> begun, ended;
  SetMessageReceiver(
      [&](const Message& m) {
        begun.push_back(m.a);
        if (m.a == 1) loop();
        ended.push_back(m.a);
      },
      [&] { woken = true; });
  for (int i = 1; i <= 3; ++i) PostToMainWindow({WM_USER, i});
  loop();
  EXPECT_EQ(begun, (std::vector<std::int64_t>{1, 2, 3}));
  EXPECT_EQ(ended, (std::vector<std::int64_t>{2, 3, 1}));
}

TEST_F(Messages, ClosingReleasesWhoWaits) {
  PendingAnswer early, late;
  std::thread asker([&] { EXPECT_EQ(early.Wait(2), 2); });
  AnswerEverythingWithCancel();
  asker.join();
  EXPECT_EQ(late.Wait(2), 2);
}

}  // namespace
