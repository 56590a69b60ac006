#include "archives/ui/archive_job.h"

#include "fileops/overwrite.h"
#include "fileops/ui/command_steps.h"
#include "fileops/ui/panel_job.h"

namespace archives {
namespace {

class ArchiveWorker : public JobWorker {
 public:
  ArchiveWorker(ArchiveJob job, PanelJob& shown)
      : JobWorker(job.taken.entries.size(), *shown.host, shown.progress),
        job_(std::move(job)),
        shown_(shown) {
    operation_.flags = GetOverwriteFlags();
  }

 private:
  void Execute() override {
    Work(
        {}, [this] { return Run(); }, [this](bool background) { shown_.Ended(background, job_.sound); });
  }

  CopyResult Run() {
    try {
      return job_.work(operation_, notes_) ? kDone : kAborted;
    } catch (const std::exception&) {
      TellUser(operation_.host, "Fatal error in unzip thread, aborting!");
      return kAborted;
    }
  }

  const ArchiveJob job_;
  PanelJob& shown_;
};

}  // namespace

void StartArchiveJob(QWidget* window, ArchiveJob job) {
  const bool oneFile = job.taken.entries.size() == 1 && !job.taken.entries[0].IsDir();
  auto* shown = new PanelJob(window, job.side, job.taken);
  const auto finish = [shown, leave = job.entriesLeave] {
    if (leave) shown->LeaveGone();
    RefreshPanels(shown->side, kBothPanels);
  };
  shown->Run(std::make_shared<ArchiveWorker>(std::move(job), *shown),
             oneFile ? ProgressLayout::OneBar : ProgressLayout::TwoBars, finish);
}

}  // namespace archives
