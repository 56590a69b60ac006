#include "fileops/delete/delete_worker.h"

#include "fileops/delete/delete_plan.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"

tDeleteThread::tDeleteThread(DeleteJob job, OperationHost& host, std::shared_ptr<Progress> progress)
    : EntryWorker(job.entries.size(), host, std::move(progress)), job_(std::move(job)), rules_(job_.rules) {
  operation_.flags = job_.flags;
}

void tDeleteThread::Execute() {
  WorkThrough(job_.folder, job_.entries, job_.seen, LoadLangString(text::kDeleteAction), job_.ended);
}

// True: during the question an entry that existed before was moved to this name. A file that was saved anew
// under its name is still the one that the user meant.
bool tDeleteThread::WasExchanged(const HeldPath& path) const {
  Entry now;
  return StatItself(path.Reach(), now) == 0 && now.changed <= begun_ && job_.seen.CameLater(now.changed) &&
         !job_.seen.CameLater(now.modified);
}

CopyResult tDeleteThread::Take(const FileData& entry, const HeldPath& path) {
  rules_.recycle = job_.rules.recycle && LiesBesideTrash(operation_, path);
  if (!rules_.recycle && WasExchanged(path)) {
    const CopyResult answer =
        AskToDelete(operation_, text::kOtherEntryDeleteForGood, path.Path(), deletesExchanged_);
    if (answer != kDone) return answer;
  }
  if (entry.IsDir() && !(entry.Flags & flag::kLink)) return DeleteFolder(operation_, path, rules_);
  // A description file that is selected with other entries is deleted only when its last comment has gone.
  if (job_.entries.size() > 1 && IsCommentFile(path.Path())) return kSkipped;
  return DeleteOneOf(operation_, path, rules_);
}
