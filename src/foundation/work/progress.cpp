#include "foundation/work/progress.h"

#include <algorithm>
#include <condition_variable>

#include "foundation/work/messages.h"

struct Progress::Shared {
  mutable std::mutex mutex;
  std::condition_variable goOn;
  std::stop_source stop;
  ProgressState state;
  bool overallTold = false;
};

namespace {

int OverallPercent(const ProgressState& state) {
  if (state.total <= 0) return -1;
  double done = 100.0 * state.fileDone + static_cast<double>(state.percent) * state.fileSize;
  return static_cast<int>(std::clamp(done / state.total, 0.0, 100.0));
}

std::mutex runningMutex;
std::vector<std::shared_ptr<Progress>> running;

}  // namespace

Progress::Progress() : shared_(std::make_unique<Shared>()) {}
Progress::~Progress() = default;

void Progress::Action(std::string_view caption) {
  std::lock_guard lock(shared_->mutex);
  shared_->state.action = caption;
  shared_->state.shown = true;
}

void Progress::Text(std::string_view line) {
  std::lock_guard lock(shared_->mutex);
  shared_->state.text = line;
}

void Progress::Names(std::string_view from, std::string_view to) {
  std::lock_guard lock(shared_->mutex);
  shared_->state.from = from;
  shared_->state.to = to;
}

void Progress::Total(std::int64_t bytes) {
  std::lock_guard lock(shared_->mutex);
  shared_->state.total = bytes;
}

void Progress::BeginFile(std::int64_t done, std::int64_t size) {
  std::lock_guard lock(shared_->mutex);
  shared_->state.fileDone = done;
  shared_->state.fileSize = size;
  shared_->state.percent = 0;
}

void Progress::Percent(int ofFile) {
  std::lock_guard lock(shared_->mutex);
  if (ofFile >= 0 && ofFile <= 100) shared_->state.percent = ofFile;
}

void Progress::Overall(int percent) {
  std::lock_guard lock(shared_->mutex);
  if (percent < 0 || percent > 100) return;
  shared_->state.overall = percent;
  shared_->overallTold = true;
}

bool Progress::GoOn() {
  std::unique_lock lock(shared_->mutex);
  auto& state = shared_->state;
  shared_->goOn.wait(lock, [&] { return !state.paused || state.cancelled; });
  return !state.cancelled;
}

std::stop_token Progress::StopToken() const {
  std::lock_guard lock(shared_->mutex);
  return shared_->stop.get_token();
}

void Progress::Restart() {
  std::lock_guard lock(shared_->mutex);
  shared_->state.cancelled = false;
  shared_->stop = std::stop_source();
}

void Progress::ObeyLimit() {
  std::lock_guard lock(shared_->mutex);
  shared_->state.obeysLimit = true;
}

bool Progress::Finish() {
  bool background;
  {
    std::lock_guard lock(shared_->mutex);
    shared_->state.finished = true;
    background = shared_->state.background;
  }
  // Posted first, so that the operation's window closes before any later message of the worker arrives.
  PostToMainWindow({.id = UM_WORKERSTATE});
  return background;
}

ProgressState Progress::State() const {
  std::lock_guard lock(shared_->mutex);
  ProgressState state = shared_->state;
  if (!shared_->overallTold) state.overall = OverallPercent(state);
  return state;
}

void Progress::Cancel() {
  std::stop_source stop;
  {
    std::lock_guard lock(shared_->mutex);
    shared_->state.cancelled = true;
    shared_->state.paused = false;
    stop = shared_->stop;
    shared_->goOn.notify_all();
  }
  stop.request_stop();  // runs callbacks, which may look at this object
}

void Progress::Pause(bool on) {
  std::lock_guard lock(shared_->mutex);
  shared_->state.paused = on;
  shared_->goOn.notify_all();
}

void Progress::ToBackground() {
  std::lock_guard lock(shared_->mutex);
  if (!shared_->state.finished) shared_->state.background = true;
}

RunningOperation::RunningOperation(std::shared_ptr<Progress> progress) : progress_(std::move(progress)) {
  std::lock_guard lock(runningMutex);
  running.push_back(progress_);
}

RunningOperation::~RunningOperation() {
  std::lock_guard lock(runningMutex);
  running.erase(std::find(running.begin(), running.end(), progress_));
}

std::vector<std::shared_ptr<Progress>> RunningOperations() {
  std::lock_guard lock(runningMutex);
  return running;
}

bool ForegroundOperationRuns() {
  auto operations = RunningOperations();
  return std::any_of(operations.begin(), operations.end(), [](const auto& operation) {
    ProgressState state = operation->State();
    return !state.background && !state.finished;
  });
}
