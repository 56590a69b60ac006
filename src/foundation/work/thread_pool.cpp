#include "foundation/work/thread_pool.h"

#include <algorithm>
#include <system_error>
#include <utility>

class ThreadPool::Job {
 public:
  std::function<void()> work;
  bool done = false;
};

int CoreCount() {
  static const int cores = std::max<int>(std::thread::hardware_concurrency(), 1);
  return cores;
}

ThreadPool::~ThreadPool() {
  {
    std::lock_guard lock(mutex_);
    waiting_.clear();
    over_ = true;
  }
  added_.notify_all();
  for (std::thread& helper : helpers_) helper.join();
}

ThreadPool::Ticket ThreadPool::Add(std::function<void()> work, bool first) {
  auto job = std::make_shared<Job>();
  job->work = std::move(work);
  {
    std::lock_guard lock(mutex_);
    waiting_.insert(first ? waiting_.begin() : waiting_.end(), job);
    try {
      if (!over_ && static_cast<int>(helpers_.size()) < wanted_) helpers_.emplace_back([this] { Help(); });
    } catch (const std::system_error&) {
      // No thread can be started: the running ones do the task, or else the caller that waits for it.
    }
  }
  added_.notify_one();
  return job;
}

void ThreadPool::Await(const Ticket& job) {
  std::unique_lock lock(mutex_);
  while (!job->done)
    if (!TakePart(lock)) ended_.wait(lock);
}

void ThreadPool::Drop() {
  std::unique_lock lock(mutex_);
  waiting_.clear();
  ended_.wait(lock, [this] { return running_ == 0; });
}

void ThreadPool::Help() {
  std::unique_lock lock(mutex_);
  while (!over_)
    if (!TakePart(lock)) added_.wait(lock);
}

bool ThreadPool::TakePart(std::unique_lock<std::mutex>& lock) {
  if (waiting_.empty()) return false;
  const Ticket job = std::move(waiting_.front());
  waiting_.pop_front();
  ++running_;
  lock.unlock();
  job->work();
  lock.lock();
  --running_;
  job->done = true;
  ended_.notify_all();
  return true;
}
