// Which entries of a job are finished. The worker notes it, and the window that shows the entries reads it.
#pragma once

#include <cstddef>
#include <mutex>
#include <vector>

class EntryStates {
 public:
  enum State : char { Waiting, Running, Done, Skipped };
  explicit EntryStates(std::size_t count) : states_(count, Waiting) {}

  void Set(std::size_t entry, State state) {
    std::lock_guard lock(mutex_);
    states_[entry] = state;
    if (state == Running) current_ = entry;
  }
  std::vector<State> States() const {
    std::lock_guard lock(mutex_);
    return states_;
  }
  std::size_t Current() const {  // the last one that was begun; beyond the end while there is none
    std::lock_guard lock(mutex_);
    return current_;
  }

 private:
  mutable std::mutex mutex_;
  std::vector<State> states_;
  std::size_t current_ = states_.size();
};
