#include "foundation/ui/background_job.h"

#include <QWidget>
#include <utility>

#include "foundation/work/worker_thread.h"

namespace {
constexpr int kAtOnce = 5, kTick = 5;  // milliseconds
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
  QObject::connect(&timer_, &QTimer::timeout, [this] { Tick(); });
}

BackgroundJob::~BackgroundJob() {
  Cancel();
}

void BackgroundJob::Start(Job job) {
  auto afterwards = std::make_shared<std::function<void()>>();
  Run([afterwards, job = std::move(job)](Progress& progress) { *afterwards = job(progress.StopToken()); },
      [afterwards] { (*afterwards)(); });
}

void BackgroundJob::Stop() {
  if (worker_) worker_->progress.Cancel();
}

void BackgroundJob::Cancel() {
  timer_.stop();
  done_ = nullptr;
  Stop();
  worker_ = nullptr;
}

void BackgroundJob::Run(std::function<void(Progress&)> work, std::function<void()> done) {
  Cancel();
  done_ = std::move(done);
  worker_ = std::make_shared<Worker>(std::move(work));
  worker_->Resume();
  timer_.start(kTick);
}

void BackgroundJob::FinishIfQuick() {
  if (worker_->WaitFor(kAtOnce)) Tick();
}

void BackgroundJob::Tick() {
  if (!worker_->Finished()) return OnProgress ? OnProgress(worker_->progress.State()) : void();
  timer_.stop();
  std::exchange(worker_, nullptr)->WaitFor();  // rethrows
  std::exchange(done_, nullptr)();
}
