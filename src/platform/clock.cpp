#include "platform/clock.h"

#include <chrono>
#include <condition_variable>
#include <mutex>

namespace {
std::function<std::int64_t()> testNow;
std::function<void(int)> testSleep;
}  // namespace

std::int64_t NowMs() {
  if (testNow) return testNow();
  using namespace std::chrono;
  return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

std::int64_t FileTimeNow() {
  using namespace std::chrono;
  return duration_cast<nanoseconds>(system_clock::now().time_since_epoch()).count();
}

bool Sleep(int ms, std::stop_token stop) {
  if (testSleep) {
    if (!stop.stop_requested()) testSleep(ms);
    return !stop.stop_requested();
  }
  std::mutex mutex;
  std::condition_variable_any woken;
  std::unique_lock lock(mutex);
  woken.wait_for(lock, stop, std::chrono::milliseconds(ms), [] { return false; });
  return !stop.stop_requested();
}

void SetClockForTests(std::function<std::int64_t()> now, std::function<void(int ms)> sleep) {
  testNow = std::move(now);
  testSleep = std::move(sleep);
}
