// A few threads that share out small pieces of work.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstddef>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

class Crew {
 public:
  explicit Crew(int helpers = 3) : wanted_(helpers) {}
  ~Crew();
  Crew(const Crew&) = delete;
  // Calls work(0) to work(count - 1), some at once and in no order, and returns when all have ended. `work`
  // throws nothing.
  void ForEach(std::size_t count, const std::function<void(std::size_t)>& work);

 private:
  void Help();
  void TakePart();

  const int wanted_;
  std::vector<std::thread> helpers_;  // started with the first work
  std::mutex mutex_;
  std::condition_variable begun_, ended_;
  const std::function<void(std::size_t)>* work_ = nullptr;
  std::size_t count_ = 0;
  std::atomic<std::size_t> next_ = 0;
  unsigned round_ = 0;
  int busy_ = 0;
  bool over_ = false;
};
