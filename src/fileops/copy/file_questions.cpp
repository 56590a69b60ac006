#include "fileops/copy/file_questions.h"

#include "fileops/file_texts.h"
#include "fileops/overwrite.h"
#include "foundation/files/entry_target.h"
#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "platform/clock.h"
#include "platform/files/replacing.h"

namespace {

constexpr std::uint32_t kAnswersForAll = overwrite::kAll | overwrite::kSkipExisting | overwrite::kOlder |
                                         overwrite::kRenameCopy | overwrite::kRenameTarget;
// Not checked again for every small file: a caching view may confuse the dates of a file that was just read
// and the one that replaces it.
constexpr int kCheckHoldsMs = 200;

std::string RenameButtons() {
  return LoadLangString(buttons::SkipRetryAbort::kText) + ";" + LoadLangString(file_text::kRenameButton);
}

// "Access denied on file" with a way out by another name.
Ending AskOtherName(Operation& operation, std::string& target, int text) {
  switch (AskUser(operation.host, FormatText(text, ShortPath(target)), RenameButtons())) {
    case buttons::SkipRetryAbort::kSkip:
      return kSkipped;
    case buttons::SkipRetryAbort::kRetry:
      return std::nullopt;
    case buttons::SkipRetryAbort::kRename:
      // The new name starts as one that every volume can hold.
      if (text == file_text::kBadTarget) target = std::string(FolderOf(target)) + PlainName(NameOf(target));
      if (AskNewFileName(operation.host, target)) return std::nullopt;
      return kCancelled;
    default:
      return kCancelled;
  }
}

// Of an answer to RetryButtons.
Ending SkipOrRetry(int answer, CopyResult aborted) {
  using Buttons = buttons::SkipRetrySkipAll;
  if (answer == Buttons::kRetry) return std::nullopt;
  return answer == Buttons::kSkip || answer == Buttons::kSkipAll ? kSkipped : aborted;
}

// `skipAll` remembers that answer.
Ending AskToSkip(Operation& operation, std::string text, bool& skipAll, CopyResult aborted) {
  if (skipAll) return kSkipped;
  const int answer = AskUser(operation.host, std::move(text), RetryButtons());
  skipAll = answer == buttons::SkipRetrySkipAll::kSkipAll;
  return SkipOrRetry(answer, aborted);
}

CopyResult Cancelled(const Operation& operation) {
  return operation.progress->StopToken().stop_requested() ? kAborted : kCancelled;
}

// The name that the old target gets when it makes way.
std::string FreeNameFor(std::string path) {
  for (Entry entry; StatItself(path, entry) == 0;) path = NextCopyName(path);
  return path;
}

// `anew`: "Overwrite all" and "all older" do not count for this file.
OverwriteAnswer AskAboutOld(Operation& operation, std::string_view source, bool anew, std::string& target,
                            const OverwriteOptions& options) {
  const std::uint32_t general = anew ? overwrite::kAll | overwrite::kOlder : 0;
  if (operation.flags & ~general & overwrite::kAll) return kOverwriteAll;
  std::uint32_t flags = operation.flags & ~general;
  const bool makesWay = (flags & overwrite::kRenameTarget) && !(flags & overwrite::kRenameCopy);
  const std::string aside = makesWay ? FreeNameFor(target) : std::string();
  const OverwriteAnswer answer = AskOverwrite(operation.host, source, target, flags, options);
  operation.flags |= flags;
  if (makesWay && answer == kNewName) operation.comments.Moved(target, aside);
  return answer;
}

IoError LookAtTarget(std::string_view target, Entry& old) {
  if (IoError error = StatItself(target, old)) return error;
  if (Entry withAttributes; !old.link && Stat(target, withAttributes) == 0) old.attr = withAttributes.attr;
  return 0;
}

}  // namespace

Ending AskUnreadable(Operation& operation, std::string_view source) {
  if (operation.flags & overwrite::kSkipUnreadable) return kSkipped;
  const int answer = AskUser(operation.host, FormatText(file_text::kCannotRead, ShortPath(source)),
                             RetryButtons(), BeepKind::Warning);
  if (answer == buttons::SkipRetrySkipAll::kSkipAll) operation.flags |= overwrite::kSkipUnreadable;
  return SkipOrRetry(answer, kCancelled);
}

Ending AskUnwritable(Operation& operation, std::string& target, IoError error) {
  switch (error) {
    case io::kDiskFull:
      TellUser(operation.host, LoadLangString(file_text::kDiskFull));
      return kAborted;
    case io::kDenied:
    case io::kInUse:
      return AskOtherName(operation, target, file_text::kAccessDenied);
    case io::kBadName:
    case io::kNameTooLong:
      return AskOtherName(operation, target, file_text::kBadTarget);
  }
  switch (AskWriteProtected(operation.host, target)) {
    case Retry::Skip:
      return kSkipped;
    case Retry::Again:
      return std::nullopt;
    case Retry::Abort:
      break;
  }
  return kNotWritable;
}

Ending AskUndeletable(Operation& operation, std::string text) {
  return AskToSkip(operation, std::move(text), operation.skipUndeletable, kRefused);
}

Ending AskFolderLink(Operation& operation, std::string_view target) {
  return AskToSkip(operation, FormatText(file_text::kNoFolderLinks, ShortPath(target)),
                   operation.skipFolderLinks, kCancelled);
}

int TextOfDeleteError(IoError error) {
  return error == io::kInUse || error == io::kDenied ? file_text::kAccessDenied : file_text::kCannotDelete;
}

CopyResult AskFolderStays(Operation& operation, std::string_view path) {
  const int answer = AskUser(operation.host, FormatText(file_text::kFolderNotDeleted, ShortPath(path)),
                             LoadLangString(buttons::SkipCancel::kText));
  return answer == buttons::SkipCancel::kSkip ? kSkipped : kRefused;
}

Ending HoldTarget(Operation& operation, std::string_view target, HeldPath& held) {
  if (std::optional<HeldPath> found = operation.targetFolders.HoldUnlessSwapped(target)) {
    held = std::move(*found);
    operation.comments.Pin(held);
    return std::nullopt;
  }
  TellUser(operation.host, FormatText(file_text::kTargetSwapped, ShortPath(FolderOf(target))));
  return kRefused;
}

CopyResult TellOntoItself(Operation& operation) {
  TellUser(operation.host, LoadLangString(file_text::kOntoItself));
  return kRefused;
}

CopyResult TellIntoItself(Operation& operation, std::string_view source, std::string_view target) {
  const int end = operation.kind == OperationKind::Copy   ? file_text::kIntoItselfCopyEnd
                  : operation.kind == OperationKind::Move ? file_text::kIntoItselfMoveEnd
                                                          : file_text::kIntoItselfLinkEnd;
  TellUser(operation.host, FormatText(file_text::kIntoItself, ShortPath(source)) + ShortPath(target) + "]\r" +
                               LoadLangString(end));
  return kRefused;
}

Ending SettleTarget(Operation& operation, std::string_view source, const Entry& entry, std::string& target,
                    TargetPlace& place, bool offerAppend) {
  for (bool dateIsStale = false;;) {
    place = {};
    HeldPath held;
    if (Ending ending = HoldTarget(operation, target, held)) return ending;
    const std::string reach = held.Reach();
    if (const IoError error = LookAtTarget(reach, place.old)) {
      // Nothing stands there, or it cannot be reached, which writing will tell.
      if (error != io::kFault) return std::nullopt;
      if (Ending ending = AskUnwritable(operation, target, error)) return ending;
      continue;
    }
    const Entry& old = place.old;
    const bool isMove = operation.kind == OperationKind::Move;
    const auto verdict =
        SameEntry(source, reach) ? FolderViews::One : operation.views.Compare(source, target);
    if (verdict == FolderViews::Unsure) {
      if (operation.flags & overwrite::kSkipExisting) return kSkipped;
      if (Ending ending = AskOtherName(operation, target, file_text::kCannotWrite)) return ending;
      continue;
    }
    if (verdict == FolderViews::One) {
      if (isMove) {
        place.way = TargetPlace::Same;
        return std::nullopt;
      }
      if (!(operation.flags & overwrite::kRenameCopy)) return TellOntoItself(operation);
      target = NextCopyName(target);
      continue;
    }
    const bool sameFile = SameFile(source, reach);
    const auto linkReplacesItsFile = [&] {
      return entry.link && !old.link && (sameFile || operation.views.MayBeOne(BehindLinks(source), target));
    };
    if (linkReplacesItsFile()) return TellOntoItself(operation);
    if (old.IsFolder() && !old.link) {
      if (Ending ending = AskOtherName(operation, target, file_text::kAccessDenied)) return ending;
      continue;
    }
    if (IsCommentFile(target)) return kSkipped;

    const bool own = operation.HasWritten({old.volume, old.inode}, target);
    // The move of the first file ends before its copy is touched.
    if (const CopyResult settled = own ? operation.moved.Settle(kDone) : kDone; Stops(settled))
      return settled;
    const bool readable = !(operation.flags & kAnswersForAll) && !ViewIsStale(operation, reach, old);
    const OverwriteAnswer answer =
        AskAboutOld(operation, source, own || dateIsStale, target,
                    {.offerAppend = offerAppend && !old.link, .targetReach = reach});
    if (answer == kSkip) return kSkipped;
    if (answer == kNewName) {
      operation.progress->Names(source, target);
      continue;
    }
    if (answer == kEscape || answer == kCancelAll) return Cancelled(operation);
    if (answer == kOverwriteAll) operation.flags |= overwrite::kAll;
    if (answer == kAppend && sameFile) return TellOntoItself(operation);  // it would never end
    // The attributes of a link are those of the file that it names, which stays.
    if (!old.link) {
      const CopyResult allowed = AskOverwriteProtected(operation.host, target, old.attr, operation.flags);
      if (allowed != kDone) return allowed;
    }
    const bool byDate =
        !dateIsStale && (operation.flags & (overwrite::kAll | overwrite::kOlder)) == overwrite::kOlder;
    if (readable || byDate) {
      if (ViewIsStale(operation, reach, old)) {  // it has changed behind a view
        dateIsStale = byDate;
        continue;
      }
      place.checkedMs = NowMs();
    }
    // If the folder was write-protected before the questions, nobody could tell then.
    if (operation.views.MayBeOne(source, target) || linkReplacesItsFile()) return TellOntoItself(operation);
    place.way = answer == kAppend ? TargetPlace::Append : TargetPlace::Replace;
    return std::nullopt;
  }
}

IoError ChangeTarget(Operation& operation, const HeldPath& target, const TargetPlace& place,
                     const std::function<IoError()>& deed, std::string_view sourceName) {
  const bool checkAgain = place.checkedMs && NowMs() - *place.checkedMs >= kCheckHoldsMs;
  if (checkAgain && ViewIsStale(operation, target.Reach(), place.old)) return io::kAlreadyExists;
  return operation.lock.With(target.Name(), sourceName.empty() ? target.Name() : sourceName, [&] {
    return operation.StillThere(target.Reach(), place.old) ? deed() : io::kAlreadyExists;
  });
}
