#include "fileops/crew.h"

#include <system_error>

Crew::~Crew() {
  {
    std::lock_guard lock(mutex_);
    over_ = true;
  }
  begun_.notify_all();
  for (std::thread& helper : helpers_) helper.join();
}

void Crew::ForEach(std::size_t count, const std::function<void(std::size_t)>& work) {
  try {
    while (count > 1 && static_cast<int>(helpers_.size()) < wanted_)
      helpers_.emplace_back([this] { Help(); });
  } catch (const std::system_error&) {
    // No more threads: those that there are do it.
  }
  {
    std::lock_guard lock(mutex_);
    work_ = &work;
    count_ = count;
    next_ = 0;
    busy_ = static_cast<int>(helpers_.size());
    ++round_;
  }
  begun_.notify_all();
  TakePart();
  std::unique_lock lock(mutex_);
  ended_.wait(lock, [this] { return busy_ == 0; });
}

void Crew::Help() {
  for (unsigned seen = 0;;) {
    {
      std::unique_lock lock(mutex_);
      begun_.wait(lock, [&] { return over_ || round_ != seen; });
      if (over_) return;
      seen = round_;
    }
    TakePart();
    std::lock_guard lock(mutex_);
    if (--busy_ == 0) ended_.notify_one();
  }
}

void Crew::TakePart() {
  for (std::size_t i; (i = next_++) < count_;) (*work_)(i);
}
