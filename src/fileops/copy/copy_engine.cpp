#include "fileops/copy/copy_engine.h"

#include "fileops/copy/copy_file.h"
#include "fileops/copy/file_questions.h"
#include "fileops/copy/move_entry.h"
#include "fileops/copy/special_file.h"
#include "fileops/copy/tree_copy.h"
#include "fileops/job/overwrite.h"
#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "platform/files/folders.h"
#include "platform/files/links.h"
#include "platform/paths.h"

namespace {

// Whether `source` is a link that leads through `target`.
bool LeadsThrough(std::string_view source, std::string_view target) {
  constexpr int kMostLinks = 40;
  std::string path(source), text;
  Entry link;
  for (int i = 0; i < kMostLinks && ReadLinkText(path, text, link) == 0; ++i) {
    path = ProgramPath(text.starts_with('/') ? text : HostPath(FolderOf(path)) + "/" + text);
    if (SameEntry(path, target)) return true;
  }
  return false;
}

// A shortcut is a symbolic link with the absolute path of its target.
EntryResult BringShortcut(Operation& operation, std::string_view source, Entry entry, std::string target) {
  TargetPlace place;
  entry.link = true;  // so it never replaces the file that it would lead to
  if (SameEntry(source, target))
    while (PathExists(target)) target = NextCopyName(target);
  for (;;) {
    if (!operation.GoOn()) return {kStopped, 0, target};
    if (Ending ending = AskAboutTarget(operation, source, entry, target, place, false))
      return {*ending, 0, target};
    // Two links that name each other lead nowhere.
    if (place.action != TargetPlace::Create && LeadsThrough(source, target))
      return {TellOntoItself(operation), 0, target};
    HeldPath held;
    if (Ending ending = HoldTarget(operation, target, held)) return {*ending, 0, target};
    const IoError error = PutLink(operation, held, place,
                                  [&](std::string_view path) { return MakeLink(HostPath(source), path); });
    if (IsNameTaken(error)) continue;
    if (!error) return {kDone, 0, target};
    Warn(operation.host, text::kShortcutNotCreated);
    return {kStopped, error, target};
  }
}

// Refuses a folder that would go onto or into itself; with "rename" its copy gets a free name.
Ending RefuseFolder(Operation& operation, std::string_view source, std::string& target) {
  if (operation.kind == OperationKind::Link && SameFile(source, target)) return std::nullopt;
  if (SameFile(source, target)) {
    // A move may still change the spelling of the name. Onto a link to the folder it would empty it.
    if (operation.kind == OperationKind::Move)
      return SameEntry(source, target) ? Ending() : TellOntoItself(operation);
    if (!(operation.flags & overwrite::kRenameCopy)) return TellOntoItself(operation);
    while (PathExists(target)) target = NextCopyName(target);
  }
  if (IsInside(target, source) && !SameEntry(source, target))
    return TellIntoItself(operation, source, target);
  return std::nullopt;
}

EntryResult Bring(Operation& operation, const HeldPath& held, std::string target) {
  const std::string& source = held.Path();
  Entry entry;
  while (IoError error = held.InPlace() ? Stat(held.Reach(), entry) : io::kNoPath)
    if (Ending ending = AskUnreadable(operation, source)) return {*ending, error, target};
  operation.progress->Names(source, target);
  const bool isFolder = entry.IsFolder() && !entry.link;
  const bool isMove = operation.kind == OperationKind::Move;
  if (IsNullTarget(target) && isMove) {
    Warn(operation.host, FormatText(text::kInvalidTargetPath, ShortPath(target)));
    return {kStopped, io::kDenied, target};
  }
  if (isFolder && !IsNullTarget(target))
    if (Ending ending = RefuseFolder(operation, source, target)) return {*ending, 0, target};
  if (operation.kind == OperationKind::Link) return BringShortcut(operation, source, entry, target);

  if (isMove && (!isFolder || operation.filter.TakesAll())) {
    const MoveOutcome outcome = MoveOneFile(operation, held, entry, target);
    if (outcome.ending) return {*outcome.ending, outcome.error, target};
  }
  return isFolder ? CopyTree(operation, held, target) : CopyOneFile(operation, held, target);
}

}  // namespace

EntryResult BringEntry(Operation& operation, const HeldPath& source, std::string_view target) {
  const std::size_t staying = operation.moved.Staying();
  operation.targetFolders.NoteIfNew(FolderOf(target));
  operation.comments.HeadFor(source.Path(), target);
  operation.comments.Pin(source);
  EntryResult brought = Bring(operation, source, std::string(target));
  if (operation.moved.spansEntries) return brought;
  brought.result = operation.moved.FlushAndDelete(brought.result);
  if (brought.result == kDone && operation.moved.Staying() != staying) brought.result = kSkipped;
  return brought;
}
