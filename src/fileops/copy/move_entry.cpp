#include "fileops/copy/move_entry.h"

#include "fileops/copy/target_place.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "panels/tree/tree_cache.h"
#include "panels/write_errors.h"
#include "platform/files/changing.h"
#include "platform/files/new_file.h"

namespace {

void NoteMoved(Operation& operation, std::string_view source, const Entry& entry, const HeldPath& moved) {
  const std::string& target = moved.Path();
  operation.comments.Moved(source, target);
  if (entry.link) {
    Entry link;  // `entry` has the numbers of what it names
    (void)StatItself(moved.Reach(), link);
    return operation.NoteWritten({link.volume, link.inode}, target);
  }
  if (entry.IsFolder()) {
    operation.written.AddFolder({entry.volume, entry.inode}, target);
    return NoteRenamedDir(source, target);
  }
  operation.NoteWritten({entry.volume, entry.inode}, target);
  // Attributes that cannot be stored are no reason to disturb anybody.
  if ((entry.attr & attr::kArchive) || !CurrentSettings()->setArchiveBitOnRename) return;
  if (moved.Folder())
    moved.Folder()->WithEntry(moved.Name(), [&](std::string_view file) {
      (void)SetAttributes(file, entry.OwnAttributes() | attr::kArchive);
    });
}

bool MayCreateBeside(std::string_view path) {
  return NewFile().Create(FolderOf(path), 0600) != io::kDenied;
}

}  // namespace

MoveOutcome MoveOneFile(Operation& operation, const HeldPath& source, const Entry& entry,
                        std::string& target) {
  const std::string &path = source.Path(), reach = source.Reach();
  // Two paths to one entry: nothing to move, and its comment must stay.
  if (NameOf(path) == NameOf(target) && SameEntry(reach, target)) return {kDone};
  TargetPlace place;
  Entry asked;  // the source when the user allowed it to replace the target
  const bool isFolder = entry.IsFolder() && !entry.link;
  HeldPath held;
  const auto replace = [&] {
    return StillThere(reach, asked) ? Replace(reach, held.Reach(), true) : io::kAlreadyExists;
  };
  for (;;) {
    if (!operation.GoOn()) return {kStopped};
    while (!source.InPlace())
      if (Ending ending = AskUnreadable(operation, path)) return {ending, io::kNoPath};
    if (Ending ending = HoldTarget(operation, target, held)) return {ending, io::kNoPath};
    const bool replaces = place.action == TargetPlace::Replace;
    const IoError error =
        replaces ? ChangeTarget(operation, held, place, replace, source.Name()) : Rename(reach, held.Reach());
    switch (error) {
      case 0:
        NoteMoved(operation, path, entry, held);
        return {kDone};
      case io::kAlreadyExists: {
        // Two folders become one, entry by entry.
        if (isFolder || StatItself(reach, asked) != 0 || asked.link != entry.link)
          return {std::nullopt, error};
        if (Ending ending = AskAboutTarget(operation, path, entry, target, place, false))
          return {ending, error};
        if (place.action == TargetPlace::LeaveAsIs) return {kDone};
        break;
      }
      // No copy-and-delete in its place: without the right to rename, the source could not be deleted either.
      case io::kDenied:
      case io::kInUse: {
        const bool aboutSource = FolderOf(path) == FolderOf(target) || MayCreateBeside(held.Reach());
        const std::string& denied = aboutSource ? path : target;
        if (Ending ending = AskUndeletable(operation, AccessDeniedText(ShortPath(denied), isFolder)))
          return {ending, error};
        break;
      }
      case io::kReadOnlyVolume: {
        const std::string before = target;
        if (Ending ending = AskUnwritable(operation, target, error)) return {ending, error};
        if (target != before) place = {};
        break;
      }
      default:
        return {std::nullopt, error};
    }
  }
}
