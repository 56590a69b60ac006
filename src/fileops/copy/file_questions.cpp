#include "fileops/copy/file_questions.h"

#include "fileops/job/overwrite.h"
#include "fileops/question_buttons.h"
#include "foundation/files/entry_target.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "panels/write_errors.h"

namespace {

// Of an answer to RetryButtons.
Ending SkipOrRetry(int answer) {
  using Buttons = buttons::SkipRetrySkipAll;
  if (answer == Buttons::kRetry) return std::nullopt;
  return answer == Buttons::kSkip || answer == Buttons::kSkipAll ? kSkipped : kStopped;
}

// `skipAll` remembers that answer.
Ending AskToSkip(Operation& operation, std::string text, bool& skipAll, BeepKind beep = BeepKind::Question) {
  if (skipAll) return kSkipped;
  const int answer = AskUser(operation.host, std::move(text), RetryButtons(), beep);
  skipAll = answer == buttons::SkipRetrySkipAll::kSkipAll;
  return SkipOrRetry(answer);
}

CopyResult AskToGoOnWithout(Operation& operation, int text, std::string_view path) {
  const int answer =
      AskUser(operation.host, FormatText(text, ShortPath(path)), LoadLangString(buttons::SkipCancel::kText));
  return answer == buttons::SkipCancel::kSkip ? kSkipped : kStopped;
}

}  // namespace

Ending AskOtherName(Operation& operation, std::string& target, int text) {
  const bool badName = text == text::kInvalidTargetPath;
  bool& skipAll = badName ? operation.skipBadNames : operation.skipUnwritable;
  if (skipAll) return kSkipped;
  const int answer = AskUser(operation.host, FormatText(text, ShortPath(target)),
                             RetryButtons() + ";" + LoadLangString(text::kRename));
  skipAll = answer == buttons::SkipRetrySkipAll::kSkipAll;
  if (answer != buttons::SkipRetrySkipAll::kRename) return SkipOrRetry(answer);
  // The new name starts as one that every volume can hold.
  if (badName) target = std::string(FolderOf(target)) + PlainName(NameOf(target));
  return AskNewFileName(operation.host, target) ? Ending() : kStopped;
}

Ending AskUnreadable(Operation& operation, std::string_view source) {
  if (operation.flags & overwrite::kSkipUnreadable) return kSkipped;
  const int answer = AskUser(operation.host, FormatText(text::kCannotRead, ShortPath(source)), RetryButtons(),
                             BeepKind::Warning);
  if (answer == buttons::SkipRetrySkipAll::kSkipAll) operation.flags |= overwrite::kSkipUnreadable;
  return SkipOrRetry(answer);
}

Ending AskUnwritable(Operation& operation, std::string& target, IoError error) {
  switch (error) {
    case io::kDiskFull:
      Warn(operation.host, text::kDiskFull);
      return kStopped;
    case io::kDenied:
    case io::kInUse:
      return AskOtherName(operation, target, text::kAccessDeniedOnFile);
    case io::kBadName:
    case io::kNameTooLong:
      return AskOtherName(operation, target, text::kInvalidTargetPath);
  }
  return AskToSkip(operation, UnwrittenText(error, target), operation.skipUnwritable, BeepKind::Warning);
}

Ending AskUndeletable(Operation& operation, std::string text) {
  return AskToSkip(operation, std::move(text), operation.skipUndeletable);
}

Ending AskFolderLink(Operation& operation, std::string_view target) {
  return AskToSkip(operation, FormatText(text::kNoFolderLinks, ShortPath(target)), operation.skipFolderLinks);
}

int TextOfDeleteError(IoError error) {
  if (IsVolumeFault(error)) return text::kCannotDeleteVolumeFails;
  return error == io::kInUse || error == io::kDenied ? text::kAccessDeniedOnFile : text::kCannotDelete;
}

CopyResult AskFolderStays(Operation& operation, std::string_view path) {
  return AskToGoOnWithout(operation, text::kFolderNotDeleted, path);
}

CopyResult AskLinkOfAnotherUser(Operation& operation, std::string_view path) {
  return AskToGoOnWithout(operation, text::kMadeByAnotherUser, path);
}

Ending HoldTarget(Operation& operation, std::string_view target, HeldPath& held) {
  if (std::optional<HeldPath> found = operation.targetFolders.HoldUnlessSwapped(target)) {
    held = std::move(*found);
    operation.comments.Pin(held);
    return std::nullopt;
  }
  Warn(operation.host, FormatText(text::kTargetFolderSwapped, ShortPath(FolderOf(target))));
  return kStopped;
}

bool CheckTargetFolder(OperationHost& host, SeenFolders& folders, std::string_view target) {
  const std::string_view folder = FolderOf(target);
  folders.NoteIfNew(folder);
  if (!folders.Swapped(folder)) return true;
  Warn(host, FormatText(text::kTargetFolderSwapped, ShortPath(folder)));
  return false;
}

CopyResult TellOntoItself(Operation& operation) {
  Warn(operation.host, text::kOntoItself);
  return kStopped;
}

CopyResult TellIntoItself(Operation& operation, std::string_view source, std::string_view target) {
  const int end = operation.kind == OperationKind::Copy   ? text::kIntoItselfCopyEnd
                  : operation.kind == OperationKind::Move ? text::kIntoItselfMoveEnd
                                                          : text::kIntoItselfShortcutEnd;
  Warn(operation.host,
       FormatText(text::kIntoItself, ShortPath(source)) + ShortPath(target) + "]\r" + LoadLangString(end));
  return kStopped;
}
