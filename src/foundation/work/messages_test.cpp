#include "foundation/work/messages.h"

#include <gtest/gtest.h>

#include <atomic>
#include <stdexcept>
#include <thread>
#include <utility>
#include <vector>

namespace {

class Messages : public testing::Test {
 protected:
  Messages() {  // without what earlier tests have posted to nobody
    Receive([](const Message&) { return 0; });
    DeliverMessages();
    wakes_ = 0;
  }
  void Receive(std::function<std::int64_t(const Message&)> handler) {
    SetMessageReceiver(std::move(handler), [this] { ++wakes_; });
  }
  // Delivers as an event loop does: once for each wake.
  void DeliverUntil(const std::atomic<bool>& done) {
    while (!done) {
      if (wakes_ == 0)
        std::this_thread::yield();
      else
        --wakes_, DeliverMessages();
    }
  }
  ~Messages() override {
    SetMessageReceiver({}, {});
    AnswerEverythingWithCancel(false);
  }
  std::atomic<int> wakes_ = 0;
};

TEST_F(Messages, WaitingRereadsAreMergedWhereNothingIsLost) {
  std::vector<std::int64_t> seen;
  Receive([&](const Message& m) { return seen.push_back(m.a), 0; });
  const int leftServer = kRereadConnections | kRereadLeft, rightServer = kRereadConnections | kRereadRight;
  for (const int flags : {+kRereadLeft, +kRereadRight, leftServer, rightServer, +kRereadDriveBars})
    PostToMainWindow({UM_REREADPANELS, flags});
  DeliverMessages();
  decltype(seen) expected = {kRereadLeft | kRereadRight | kRereadDriveBars, leftServer, rightServer};
  EXPECT_EQ(seen, expected);
}

TEST_F(Messages, EachSenderGetsItsOwnAnswerAlsoWhileAnotherIsHandled) {
  int depth = 0;
  Receive([&](const Message& m) {
    if (m.id == 0) return std::int64_t{1};
    if (++depth < 3) DeliverMessages();  // a dialog with a loop of its own
    --depth;
    return m.a * 2 + SendToMainWindow({.id = 0});  // from this thread: a direct call
  });
  std::atomic<int> running = 4;
  std::atomic<bool> done = false;
  std::vector<std::thread> senders;
  for (int i = 1; i <= 4; ++i) {
    senders.emplace_back([&, i] {
      for (int n = i * 1000; n < i * 1000 + 500; ++n) EXPECT_EQ(SendToMainWindow({WM_USER, n}), n * 2 + 1);
      if (--running == 0) done = true;
    });
  }
  DeliverUntil(done);
  for (auto& sender : senders) sender.join();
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
        return 0;
      },
      [&] { woken = true; });
  for (int i = 1; i <= 3; ++i) PostToMainWindow({WM_USER, i});
  loop();
  EXPECT_EQ(begun, (std::vector<std::int64_t>{1, 2, 3}));
  EXPECT_EQ(ended, (std::vector<std::int64_t>{2, 3, 1}));
}

TEST_F(Messages, ClosingReleasesWhoWaitsAndDropsWhatTheyAsked) {
  int handled = 0;
  Receive([&](const Message&) { return ++handled; });
  std::thread sender([] { EXPECT_EQ(SendToMainWindow({WM_USER}), 0); });
  while (wakes_ == 0) std::this_thread::yield();
  AnswerEverythingWithCancel();
  sender.join();
  std::thread([] { EXPECT_EQ(SendToMainWindow({WM_USER}), 0); }).join();
  DeliverMessages();
  EXPECT_EQ(handled, 0);
}

TEST_F(Messages, AnExceptionReleasesTheSender) {
  Receive([&](const Message&) -> std::int64_t { throw std::runtime_error("handler"); });
  std::thread sender([] { EXPECT_EQ(SendToMainWindow({WM_USER}), 0); });
  while (wakes_ == 0) std::this_thread::yield();
  EXPECT_THROW(DeliverMessages(), std::runtime_error);
  sender.join();
}

}  // namespace
