#include "archives/ui/archive_job.h"

#include "fileops/job/overwrite.h"
#include "fileops/job/ui/panel_job.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"

namespace archives {

void StartArchiveJob(QWidget* window, ArchiveJob job) {
  const bool oneFile = job.taken.entries.size() == 1 && !job.taken.entries[0].IsDir();
  auto* shown = new PanelJob(window, job.side, std::move(job.taken));
  const auto work = [work = std::move(job.work)](Operation& operation, EntryStates& states) {
    operation.flags = GetOverwriteFlags();
    try {
      return work(operation, states) ? kDone : kStopped;
    } catch (const std::exception&) {
      Warn(operation.host, text::kUnpackingFailed);
      return kStopped;
    }
  };
  shown->entriesLeave = job.entriesLeave;
  shown->Run(work, job.sound, oneFile ? ProgressLayout::OneBar : ProgressLayout::TwoBars);
}

}  // namespace archives
