#include "foundation/work/worker_thread.h"

#include <chrono>
#include <thread>

#include "platform/paths.h"

TMiniThread::~TMiniThread() = default;

void TMiniThread::Resume() {
  {
    std::lock_guard lock(mutex_);
    if (started_) return;
    started_ = true;
  }
  startFolder_ = CurrentDir();
  std::thread([self = shared_from_this()]() mutable {
    (void)SetCurrentDir(self->startFolder_);
    std::exception_ptr failure;
    try {
      self->Execute();
    } catch (...) {
      failure = std::current_exception();
    }
    {
      std::lock_guard lock(self->mutex_);
      self->failure_ = failure;
      self->finished_ = true;
      self->ended_.notify_all();
    }
    self.reset();
  }).detach();
}

void TMiniThread::Terminate() {
  stop_.request_stop();
}

bool TMiniThread::Finished() const {
  std::lock_guard lock(mutex_);
  return finished_;
}

int TMiniThread::WaitFor() {
  std::unique_lock lock(mutex_);
  if (!started_) return ReturnValue;
  ended_.wait(lock, [&] { return finished_; });
  if (failure_) std::rethrow_exception(failure_);
  return ReturnValue;
}

bool TMiniThread::WaitFor(int ms) {
  std::unique_lock lock(mutex_);
  return !started_ || ended_.wait_for(lock, std::chrono::milliseconds(ms), [&] { return finished_; });
}

bool TMiniThread::Abandon() {
  std::lock_guard lock(mutex_);
  if (finished_) return true;
  stop_.request_stop();
  return false;
}
