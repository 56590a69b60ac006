#include "fileops/move_entry.h"

#include "fileops/file_texts.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "panels/model/tree_cache.h"

namespace {

MoveOutcome Ended(CopyResult ending, IoError error) {
  return {ending == kDone      ? MoveResult::Moved
          : ending == kSkipped ? MoveResult::Skipped
                               : MoveResult::Stopped,
          ending, error};
}

void NoteMoved(Operation& operation, std::string_view source, const Entry& entry, const std::string& target) {
  operation.comments.Moved(source, target);
  if (entry.link) return;
  if (entry.IsFolder()) return NoteRenamedDir(source, target);
  operation.NoteWritten({entry.volume, entry.inode}, target);
  // Attributes that cannot be stored are no reason to disturb anybody.
  if (!(entry.attr & attr::kArchive) && CurrentSettings()->setArchiveBitOnRename)
    (void)SetAttributes(target, entry.OwnAttributes() | attr::kArchive);
}

}  // namespace

MoveOutcome MoveOneFile(Operation& operation, std::string_view source, const Entry& entry,
                        std::string& target) {
  // By another path the entry is there already: its comment must not go.
  if (NameOf(source) == NameOf(target) && SameEntry(source, target)) return {};
  TargetPlace place;
  const bool isFolder = entry.IsFolder() && !entry.link;
  for (;;) {
    if (!operation.GoOn()) return Ended(kAborted, 0);
    const IoError error =
        place.way == TargetPlace::Replace ? Replace(source, target, true) : Rename(source, target);
    switch (error) {
      case 0:
        NoteMoved(operation, source, entry, target);
        return {};
      case io::kAlreadyExists: {
        // Two folders become one, entry by entry.
        if (isFolder) return {MoveResult::MustCopy, kDone, error};
        if (Ending ending = SettleTarget(operation, source, entry, target, place, false))
          return Ended(*ending, error);
        if (place.way == TargetPlace::Same) return {};
        break;
      }
      // Missing rights: a copy would stay beside a source that cannot be deleted.
      case io::kDenied:
      case io::kInUse: {
        if (Ending ending =
                AskUndeletable(operation, FormatText(file_text::kAccessDenied, ShortPath(source))))
          return Ended(*ending, error);
        break;
      }
      case io::kReadOnlyVolume: {
        const std::string before = target;
        if (Ending ending = AskUnwritable(operation, target, error)) return Ended(*ending, error);
        if (target != before) place = {};
        break;
      }
      default:
        return {MoveResult::MustCopy, kDone, error};
    }
  }
}
