#include "foundation/work/worker_thread.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <stdexcept>

#include "platform/clock.h"
#include "platform/paths.h"

namespace {
class Worker : public TMiniThread {
 public:
  explicit Worker(std::function<int(std::stop_token)> body, std::atomic<bool>* gone = nullptr)
      : body_(std::move(body)), gone_(gone) {}
  ~Worker() override {
    if (gone_) *gone_ = true;
  }

 protected:
  void Execute() override { ReturnValue = body_(Terminated()); }

 private:
  std::function<int(std::stop_token)> body_;
  std::atomic<bool>* gone_;
};

bool Soon(const std::function<bool()>& holds) {
  for (int i = 0; i < 500 && !holds(); i++) Sleep(10);
  return holds();
}
}  // namespace

TEST(MiniThread, RunsInTheFolderOfItsCreatorAndReportsWhatHappened) {
  std::string folder;
  ASSERT_EQ(SetCurrentDir("c:\\usr"), 0);
  auto worker = std::make_shared<Worker>([&](std::stop_token) {
    folder = CurrentDir();
    return 7;
  });
  worker->Resume();
  EXPECT_EQ(worker->WaitFor(), 7);
  EXPECT_EQ(folder, "c:\\usr");
  ASSERT_EQ(SetCurrentDir("c:\\"), 0);

  auto failing = std::make_shared<Worker>([](std::stop_token) -> int { throw std::runtime_error("full"); });
  failing->Resume();
  EXPECT_THROW(failing->WaitFor(), std::runtime_error);
}

TEST(MiniThread, AnAbandonedThreadEndsAloneAndFreesItself) {
  std::atomic<bool> release = false, gone = false;
  auto worker = std::make_shared<Worker>(
      [&](std::stop_token stop) {
        while (!release) Sleep(5);  // a dead mount does not look at the token
        return stop.stop_requested();
      },
      &gone);
  worker->Resume();
  EXPECT_FALSE(worker->WaitFor(20));
  EXPECT_FALSE(worker->Abandon());
  worker.reset();
  EXPECT_FALSE(gone);
  release = true;
  EXPECT_TRUE(Soon([&] { return gone.load(); }));
}
