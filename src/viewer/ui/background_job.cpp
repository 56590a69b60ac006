#include "viewer/ui/background_job.h"

#include <QWidget>
#include <utility>

#include "foundation/work/worker_thread.h"

namespace viewer {
namespace {
constexpr int kAtOnce = 5, kLook = 10;  // milliseconds
}

class BackgroundJob::Worker : public TMiniThread {
 public:
  explicit Worker(std::function<void(Progress&)> work) : work_(std::move(work)) {}
  Progress progress;

 protected:
  void Execute() override { work_(progress); }

 private:
  std::function<void(Progress&)> work_;
};

BackgroundJob::BackgroundJob(QWidget* owner) : timer_(owner) {
  QObject::connect(&timer_, &QTimer::timeout, [this] { Look(); });
}

BackgroundJob::~BackgroundJob() {
  Cancel();
}

void BackgroundJob::Cancel() {
  timer_.stop();
  done_ = nullptr;
  if (!worker_) return;
  worker_->progress.Cancel();
  std::exchange(worker_, nullptr)->Abandon();
}

void BackgroundJob::Run(std::function<void(Progress&)> work, std::function<void()> done) {
  Cancel();
  done_ = std::move(done);
  worker_ = std::make_shared<Worker>(std::move(work));
  worker_->Resume();
  timer_.start(kLook);
  if (worker_->WaitFor(kAtOnce)) Look();
}

void BackgroundJob::Look() {
  if (!worker_->Finished()) return OnProgress ? OnProgress(worker_->progress.Look()) : void();
  timer_.stop();
  std::exchange(worker_, nullptr)->WaitFor();  // rethrows
  std::exchange(done_, nullptr)();
}

}  // namespace viewer
