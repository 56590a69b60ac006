#include "fileops/job/ui/panel_job.h"

#include "fileops/job/ui/command_steps.h"
#include "foundation/work/event_sound.h"
#include "panels/refresh.h"

namespace {

class FunctionWorker : public JobWorker {
 public:
  FunctionWorker(PanelJob& panel, PanelJob::Work work, const char* sound)
      : JobWorker(panel.taken.entries.size(), *panel.host, panel.progress),
        panel_(panel),
        work_(std::move(work)),
        sound_(sound) {}

 protected:
  void Execute() override {
    const auto work = [this] { return work_(operation_, notes_); };
    Work({}, work, [this](bool background) { panel_.Ended(background, sound_); });
  }

 private:
  PanelJob& panel_;
  const PanelJob::Work work_;
  const char* const sound_;
};

}  // namespace

PanelJob::PanelJob(QWidget* window, Side panelSide, PanelEntries entries)
    : progress(std::make_shared<Progress>()),
      host(std::make_shared<GuiHost>(window, progress)),
      taken(std::move(entries)),
      side(panelSide),
      window_(window),
      follower_(Panel(panelSide), taken) {
  host->help = kCopyHelp;
  constexpr int kLook = 40;
  timer_.setInterval(kLook);
  connect(&timer_, &QTimer::timeout, this, [this] { Follow(); });
}

void PanelJob::Run(std::shared_ptr<JobWorker> worker, ProgressLayout layout, std::function<void()> finish) {
  worker_ = std::move(worker);
  finish_ = std::move(finish);
  if (inBackground) {
    OpenTransferWindow(progress);
    if (!taken.rows.empty()) Panel(side).SetAll(false);
    worker_->Resume();
    return;
  }
  worker_->Resume();
  timer_.start();
  OpenProgress(progress, window_, {.layout = layout, .background = mayGoToBackground});
}

void PanelJob::Run(Work work, const char* sound, ProgressLayout layout, std::function<void()> finish) {
  Run(std::make_shared<FunctionWorker>(*this, std::move(work), sound), layout, std::move(finish));
}

void PanelJob::Follow() {
  if (progress->State().background)
    timer_.stop();  // the panels belong to the user again
  else
    follower_.Follow(worker_->Notes());
}

void PanelJob::LeaveGone() {
  PanelState& panel = Panel(side);
  if (!Stops(worker_->Result())) follower_.LeaveGone(worker_->Notes());
  if (panel.listKind != PanelListKind::Location) RemoveGone(panel, taken, worker_->Notes());
}

void PanelJob::Ended(bool background, const char* sound) {
  if (!PlayEventSound(sound) && background) host->Beep(BeepKind::Default);
  QMetaObject::invokeMethod(
      this, [this, background] { Finish(background); }, Qt::QueuedConnection);
}

void PanelJob::Finish(bool background) {
  timer_.stop();
  CloseFinishedProgress();
  if (background) {
    PostToMainWindow({.id = UM_BACKGROUNDDONE, .a = kRereadLeft | kRereadRight});
  } else {
    follower_.Follow(worker_->Notes());
    if (entriesLeave) LeaveGone();
    if (finish_) finish_();
    PlacesChanged(changed);
  }
  deleteLater();
  worker_->WaitFor();  // rethrows
}
