// A few threads that work ahead of the one that made them.
//
//   ThreadPool pool;
//   const ThreadPool::Ticket next = pool.Add([&] { Prepare(second); });
//   Use(first);
//   pool.Await(next);
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <utility>
#include <vector>

int CoreCount();  // at least 1

class ThreadPool {
 public:
  class Job;
  using Ticket = std::shared_ptr<Job>;

  explicit ThreadPool(int helpers = 3) : wanted_(helpers) {}
  ~ThreadPool();  // what has not begun is dropped
  ThreadPool(const ThreadPool&) = delete;

  // Throws nothing. Jobs may add jobs, too.
  Ticket Add(std::function<void()> work) { return Add(std::move(work), false); }
  Ticket AddFirst(std::function<void()> work) { return Add(std::move(work), true); }  // before all that wait
  void Await(const Ticket& job);  // helps with what waits until this one is done
  void Drop();                    // forgets what has not begun, and waits for the rest

 private:
  Ticket Add(std::function<void()> work, bool first);
  void Help();
  bool TakePart(std::unique_lock<std::mutex>& lock);  // false: nothing waits

  const int wanted_;
  std::vector<std::thread> helpers_;  // started with the first work
  std::mutex mutex_;
  std::condition_variable added_, ended_;
  std::deque<Ticket> waiting_;
  int running_ = 0;
  bool over_ = false;
};
