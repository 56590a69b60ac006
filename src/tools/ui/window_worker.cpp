#include "tools/ui/window_worker.h"

#include <utility>

#include "foundation/work/worker_thread.h"

namespace tools {

class WindowWorker::Thread : public TMiniThread {
 public:
  explicit Thread(Job job) : job_(std::move(job)) {}
  std::function<void()> afterwards;

 private:
  void Execute() override { afterwards = job_(Terminated()); }

  const Job job_;
};

WindowWorker::WindowWorker() {
  constexpr int kLook = 5;  // milliseconds
  timer_.setInterval(kLook);
  QObject::connect(&timer_, &QTimer::timeout, [this] { Look(); });
}

void WindowWorker::Start(Job job) {
  Drop();
  thread_ = std::make_shared<Thread>(std::move(job));
  thread_->Resume();
  timer_.start();
}

void WindowWorker::Stop() {
  if (thread_) thread_->Terminate();
}

void WindowWorker::Drop() {
  Stop();
  thread_.reset();
  timer_.stop();
}

void WindowWorker::Look() {
  if (!thread_->Finished()) return;
  timer_.stop();
  const auto thread = std::exchange(thread_, nullptr);
  thread->WaitFor();
  thread->afterwards();
}

}  // namespace tools
