// Work that a window does beside all other windows, one job at a time.
#pragma once

#include <QTimer>
#include <functional>
#include <memory>
#include <stop_token>

namespace tools {

class WindowWorker {
 public:
  // Runs in a worker and owns all that it touches. What it returns is then called in the window's thread.
  using Job = std::function<std::function<void()>(std::stop_token stop)>;

  WindowWorker();
  ~WindowWorker() { Drop(); }

  void Start(Job job);  // drops the one that runs
  bool Busy() const { return thread_ != nullptr; }
  void Stop();  // it ends early, and says so itself
  void Drop();  // nothing is heard of it any more

 private:
  class Thread;
  void Look();

  std::shared_ptr<Thread> thread_;
  QTimer timer_;
};

}  // namespace tools
