#include "fileops/copy/target_place.h"

#include "fileops/file_texts.h"
#include "fileops/overwrite.h"
#include "foundation/text/path_text.h"
#include "platform/clock.h"
#include "platform/files/replacing.h"

namespace {

constexpr std::uint32_t kAnswersForAll = overwrite::kAll | overwrite::kSkipExisting | overwrite::kOlder |
                                         overwrite::kRenameCopy | overwrite::kRenameTarget;
// Not checked again for every small file: a caching view may confuse the dates of a file that was just read
// and the one that replaces it.
constexpr int kCheckHoldsMs = 200;

// The name that the old target gets when it makes way.
std::string FreeNameFor(std::string path) {
  for (Entry entry; StatItself(path, entry) == 0;) path = NextCopyName(path);
  return path;
}

IoError LookAtTarget(std::string_view target, Entry& old) {
  if (IoError error = StatItself(target, old)) return error;
  if (Entry withAttributes; !old.link && Stat(target, withAttributes) == 0) old.attr = withAttributes.attr;
  return 0;
}

class TargetSettler {
 public:
  TargetSettler(Operation& operation, std::string_view source, const Entry& entry, std::string& target,
                TargetPlace& place, bool offerAppend)
      : operation_(operation),
        source_(source),
        entry_(entry),
        target_(target),
        place_(place),
        offerAppend_(offerAppend),
        changed_(place.settled) {}
  Ending Run();

 private:
  enum Next { Further, Anew, Settled };
  Next End(CopyResult result);
  Next AfterQuestion(Ending ending) { return ending ? End(*ending) : Anew; }

  Next Look();
  Next TellApart();
  Next AskWhatToDo();
  Next LookAfterAnswer(OverwriteAnswer answer, bool viewIsFresh);
  OverwriteAnswer AskAboutOld(bool anew);
  bool IsLinkOntoItsFile() const;

  Operation& operation_;
  const std::string_view source_;
  const Entry& entry_;
  std::string& target_;
  TargetPlace& place_;
  const bool offerAppend_, changed_;

  HeldPath held_;
  std::string reach_;         // the target, by held_
  bool dateIsStale_ = false;  // its date has changed behind a view, so "all older" decided on an old one
  Ending ending_;
};

Ending TargetSettler::Run() {
  for (Next next = Anew; next != Settled;) {
    next = Look();
    if (next == Further) next = TellApart();
    if (next == Further) next = AskWhatToDo();
  }
  place_.settled = true;
  return ending_;
}

TargetSettler::Next TargetSettler::End(CopyResult result) {
  ending_ = result;
  return Settled;
}

TargetSettler::Next TargetSettler::Look() {
  place_ = {};
  if (Ending ending = HoldTarget(operation_, target_, held_)) return End(*ending);
  reach_ = held_.Reach();
  const IoError error = LookAtTarget(reach_, place_.old);
  if (error == io::kFault) return AfterQuestion(AskUnwritable(operation_, target_, error));
  // Nothing stands there, or it cannot be reached, which writing will tell.
  return error ? Settled : Further;
}

// Whether the old target is the source itself, or nothing that a file can replace.
TargetSettler::Next TargetSettler::TellApart() {
  switch (SameEntry(source_, reach_) ? FolderViews::One : operation_.views.Compare(source_, target_)) {
    case FolderViews::Two:
      break;
    case FolderViews::Unsure:
      if (operation_.flags & overwrite::kSkipExisting) return End(kSkipped);
      return AfterQuestion(AskOtherName(operation_, target_, file_text::kCannotWrite));
    case FolderViews::One:
      if (operation_.kind == OperationKind::Move) {
        place_.way = TargetPlace::Same;
        return Settled;
      }
      if (!(operation_.flags & overwrite::kRenameCopy)) return End(TellOntoItself(operation_));
      target_ = NextCopyName(target_);
      return Anew;
  }
  if (IsLinkOntoItsFile()) return End(TellOntoItself(operation_));
  if (place_.old.IsFolder() && !place_.old.link)
    return AfterQuestion(AskOtherName(operation_, target_, file_text::kAccessDenied));
  return IsCommentFile(target_) ? End(kSkipped) : Further;
}

bool TargetSettler::IsLinkOntoItsFile() const {
  return entry_.link && !place_.old.link &&
         (SameFile(source_, reach_) || operation_.views.MayBeOne(BehindLinks(source_), target_));
}

TargetSettler::Next TargetSettler::AskWhatToDo() {
  const Entry& old = place_.old;
  const bool own = operation_.HasWritten({old.volume, old.inode}, target_);
  // The move of the first file ends before its copy is touched.
  if (const CopyResult settled = own ? operation_.moved.Settle(kDone) : kDone; Stops(settled))
    return End(settled);

  const bool viewIsFresh = !(operation_.flags & kAnswersForAll) && !ViewIsStale(operation_, reach_, old);
  const OverwriteAnswer answer = AskAboutOld(own || dateIsStale_);
  switch (answer) {
    case kSkip:
      return End(kSkipped);
    case kNewName:
      operation_.progress->Names(source_, target_);
      return Anew;
    case kEscape:
    case kCancelAll:
      return End(operation_.progress->StopToken().stop_requested() ? kAborted : kCancelled);
    case kAppend:
      if (SameFile(source_, reach_)) return End(TellOntoItself(operation_));  // it would never end
      break;
    case kOverwriteAll:
      operation_.flags |= overwrite::kAll;
      break;
    default:
      break;
  }
  // The attributes of a link are those of the file that it names, which stays.
  if (!old.link) {
    const CopyResult allowed = AskOverwriteProtected(operation_.host, target_, old.attr, operation_.flags);
    if (allowed != kDone) return End(allowed);
  }
  return LookAfterAnswer(answer, viewIsFresh);
}

// `anew`: "Overwrite all" and "all older" do not count for this file.
OverwriteAnswer TargetSettler::AskAboutOld(bool anew) {
  const std::uint32_t general = anew ? overwrite::kAll | overwrite::kOlder : changed_ ? overwrite::kAll : 0;
  std::uint32_t flags = operation_.flags & ~general;
  if (flags & overwrite::kAll) return kOverwriteAll;
  const bool makesWay = (flags & overwrite::kRenameTarget) && !(flags & overwrite::kRenameCopy);
  const std::string aside = makesWay ? FreeNameFor(target_) : std::string();
  const OverwriteAnswer answer =
      AskOverwrite(operation_.host, source_, target_, flags,
                   {.offerAppend = offerAppend_ && !place_.old.link, .targetReach = reach_});
  operation_.flags |= flags;
  if (makesWay && answer == kNewName) operation_.comments.Moved(target_, aside);
  return answer;
}

// While the question was open, the old target may have changed behind a view that showed the user what it
// remembered.
TargetSettler::Next TargetSettler::LookAfterAnswer(OverwriteAnswer answer, bool viewIsFresh) {
  const bool byDate =
      !dateIsStale_ && (operation_.flags & (overwrite::kAll | overwrite::kOlder)) == overwrite::kOlder;
  if (viewIsFresh || byDate) {
    if (ViewIsStale(operation_, reach_, place_.old)) {
      dateIsStale_ = byDate;
      return Anew;
    }
    place_.checkedMs = NowMs();
  }
  // If the folder was write-protected before the questions, nobody could tell then.
  if (operation_.views.MayBeOne(source_, target_) || IsLinkOntoItsFile())
    return End(TellOntoItself(operation_));
  place_.way = answer == kAppend ? TargetPlace::Append : TargetPlace::Replace;
  return Settled;
}

}  // namespace

Ending SettleTarget(Operation& operation, std::string_view source, const Entry& entry, std::string& target,
                    TargetPlace& place, bool offerAppend) {
  return TargetSettler(operation, source, entry, target, place, offerAppend).Run();
}

IoError ChangeTarget(Operation& operation, const HeldPath& target, const TargetPlace& place,
                     const std::function<IoError()>& deed, std::string_view sourceName) {
  const bool checkAgain = place.checkedMs && NowMs() - *place.checkedMs >= kCheckHoldsMs;
  if (checkAgain && ViewIsStale(operation, target.Reach(), place.old)) return io::kAlreadyExists;
  return operation.lock.With(target.Name(), sourceName.empty() ? target.Name() : sourceName, [&] {
    return StillThere(target.Reach(), place.old) ? deed() : io::kAlreadyExists;
  });
}
