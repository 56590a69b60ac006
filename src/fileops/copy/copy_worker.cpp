#include "fileops/copy/copy_worker.h"

#include "fileops/copy/file_questions.h"
#include "fileops/job/overwrite.h"
#include "foundation/text/path_text.h"
#include "foundation/text/target_mask.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"

namespace {

int CaptionOf(OperationKind kind) {
  return kind == OperationKind::Copy   ? text::kCopyAction
         : kind == OperationKind::Move ? text::kMoveAction
                                       : text::kCreateShortcutAction;
}

}  // namespace

tCopyMoveThread::tCopyMoveThread(CopyJob job, OperationHost& host, std::shared_ptr<Progress> progress)
    : EntryWorker(job.entries.size(), host, std::move(progress)), job_(std::move(job)) {
  operation_.kind = job_.kind;
  operation_.flags = job_.flags;
  operation_.copyAccess = job_.copyAccess;
  operation_.checkFreeSpace = job_.checkFreeSpace;
  operation_.filter = EntryFilter(job_.filter);
  operation_.speed.caption = LoadLangString(CaptionOf(job_.kind));
  operation_.speed.total = job_.totalBytes;
}

void tCopyMoveThread::Execute() {
  operation_.progress->Total(job_.totalBytes);
  operation_.targetFolders = job_.seen;
  if (!job_.targetFolder.empty()) operation_.targetFolders.NoteIfNew(job_.targetFolder);
  WorkThrough(job_.sourceFolder, job_.entries, job_.seen, operation_.speed.caption, job_.ended);
}

CopyResult tCopyMoveThread::Take(const FileData& entry, const HeldPath& path) {
  const std::string& source = path.Path();
  if (!operation_.filter.Takes(entry, source)) return kSkipped;
  // A description file that is selected with other entries is not copied: its comments go with their files.
  if (job_.entries.size() > 1 && operation_.comments.TravelFrom(source)) return kSkipped;
  if (const std::string why = job_.objection ? job_.objection(entry) : ""; !why.empty()) {
    Warn(operation_.host, why);
    return kSkipped;
  }
  std::string target;
  if (!TargetOf(entry, source, target)) return kStopped;
  // The mask "*." cuts the extension, and ".bashrc" has nothing else.
  while (NameOf(target).empty() || IsDotDir(NameOf(target)))
    if (const Ending ending = AskOtherName(operation_, target, text::kInvalidTargetPath)) return *ending;

  const std::int64_t end = operation_.doneBytes + entry.SizeForSum();
  const EntryResult brought = BringEntry(operation_, path, target);
  lastTarget_ = brought.target;
  // What was renamed or skipped counts for the bar as if it had been copied.
  if (end > operation_.doneBytes) operation_.FileEnds(end - operation_.doneBytes, false);
  return brought.result;
}

// False when the user was asked for the name and stopped the operation.
bool tCopyMoveThread::TargetOf(const FileData& entry, const std::string& source, std::string& target) {
  const std::string folder =
      job_.targetFolder.empty() ? std::string(FolderOf(source)) : AddBackslash(job_.targetFolder);
  target = job_.targets.empty() ? folder + TargetName(job_.mask, entry.LastPart())
                                : job_.targets[notes_.Current()];
  if (!job_.askEachName) return true;
  operation_.progress->Names(source, target);
  TextQuestion question{.caption = std::string(entry.LastPart()),
                        .prompt = LoadLangString(text::kNewName),
                        .text = std::string(NameOf(target))};
  if (operation_.host.AskText(question) != kOk) return false;
  if (!question.text.empty()) target = WithTypedName(target, question.text);
  return true;
}
