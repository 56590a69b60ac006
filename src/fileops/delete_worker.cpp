#include "fileops/delete_worker.h"

#include "foundation/event_sound.h"
#include "foundation/path_text.h"
#include "foundation/texts.h"

tDeleteThread::tDeleteThread(DeleteJob job, OperationHost& host, std::shared_ptr<Progress> progress)
    : job_(std::move(job)),
      operation_(host, std::move(progress)),
      rules_(job_.rules),
      notes_(job_.entries.size()) {
  operation_.flags = job_.flags;
}

void tDeleteThread::Execute() {
  MarkOperationStart();
  {
    RunningOperation running(operation_.progress);
    operation_.progress->Action(LoadLangString(666));
    for (std::size_t i = 0; i < job_.entries.size() && !Stops(result_); ++i) {
      notes_.Set(i, EntryNotes::Running);
      const CopyResult result = Delete(job_.entries[i]);
      notes_.Set(i, result == kDone ? EntryNotes::Done : EntryNotes::Skipped);
      if (Stops(result)) result_ = result;
    }
    operation_.Finish();
  }
  const bool background = operation_.progress->Finish();
  if (job_.ended) job_.ended(background);
}

CopyResult tDeleteThread::Delete(const FileData& entry) {
  if (entry.IsParent()) return kSkipped;
  const std::string path = AddBackslash(job_.folder) + entry.Name;
  if (entry.IsDir() && !(entry.Flags & flag::kLink)) return DeleteFolder(operation_, path, rules_);
  // Among others it disappears with its last entry.
  if (job_.entries.size() > 1 && IsCommentFile(path)) return kSkipped;
  return DeleteOneOf(operation_, path, rules_);
}
