// Work that a widget wants done while all windows stay usable. One job at a time: a new one cancels the old,
// which ends alone and whose result is dropped. So a job owns all that it touches.
#pragma once

#include <QTimer>
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <type_traits>

#include "foundation/work/progress.h"

class QWidget;

class BackgroundJob {
 public:
  // With an owner, results wait while its window awaits something.
  explicit BackgroundJob(QWidget* owner = nullptr);
  ~BackgroundJob();

  // `done` gets the result in the window's thread. For work that takes no time that is before Start returns.
  template <class Work, class Done>
  void Start(Work work, Done done) {
    auto result = std::make_shared<std::optional<std::invoke_result_t<Work, Progress&>>>();
    Run([result, work = std::move(work)](Progress& progress) { result->emplace(work(progress)); },
        [result, done = std::move(done)] { done(std::move(**result)); });
    FinishIfQuick();
  }
  // What such a job returns is called in the window's thread, and never before Start returns.
  using Job = std::function<std::function<void()>(std::stop_token stop)>;
  void Start(Job job);

  void Stop();    // the job ends early and still gives its result
  void Cancel();  // nothing is heard of it any more
  bool Running() const { return worker_ != nullptr; }
  std::function<void(const ProgressState&)> OnProgress;

 private:
  class Worker;
  void Run(std::function<void(Progress&)> work, std::function<void()> done);
  void FinishIfQuick();
  void Tick();

  QTimer timer_;
  std::shared_ptr<Worker> worker_;
  std::function<void()> done_;
};
