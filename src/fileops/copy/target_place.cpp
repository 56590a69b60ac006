#include "fileops/copy/target_place.h"

#include "fileops/job/overwrite.h"
#include "foundation/text_ids.h"
#include "platform/clock.h"
#include "platform/files/links.h"
#include "platform/files/replacing.h"

namespace {

constexpr std::uint32_t kAnswersForAll = overwrite::kAll | overwrite::kSkipExisting | overwrite::kOlder |
                                         overwrite::kRenameCopy | overwrite::kRenameTarget;
// A check this young is not repeated: right after a read, some FUSE mounts show the old file's date for the
// new one.
constexpr int kCheckHoldsMs = 200;

// The name that the old target gets where the user has chosen to keep it under another name.
std::string FreeNameFor(std::string path) {
  for (Entry entry; StatItself(path, entry) == 0;) path = NextCopyName(path);
  return path;
}

IoError StatWithAttributes(std::string_view target, Entry& old) {
  if (IoError error = StatItself(target, old)) return error;
  if (Entry withAttributes; !old.link && Stat(target, withAttributes) == 0) old.attr = withAttributes.attr;
  return 0;
}

class TargetQuestion {
 public:
  TargetQuestion(Operation& operation, std::string_view source, const Entry& entry, std::string& target,
                 TargetPlace& place, bool offerAppend)
      : operation_(operation),
        source_(source),
        entry_(entry),
        target_(target),
        place_(place),
        offerAppend_(offerAppend),
        changed_(place.answered) {}
  Ending Run();

 private:
  enum Next {
    Further,  // with the next step
    Anew,     // from the first step on, perhaps with another name
    Ended,    // `place_` is complete, or `ending_` says why nothing is done
  };
  Next End(CopyResult result);
  Next AfterQuestion(Ending ending) { return ending ? End(*ending) : Anew; }

  Next StatTarget();
  Next RefuseWhatCannotBeReplaced();
  Next AskWhatToDo();
  Next CheckAfterAnswer(OverwriteAnswer answer, bool isFresh);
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
  bool dateIsStale_ = false;  // the volume showed a remembered date, so "all older" has decided on an old one
  Ending ending_;
};

Ending TargetQuestion::Run() {
  for (Next next = Anew; next != Ended;) {
    next = StatTarget();
    if (next == Further) next = RefuseWhatCannotBeReplaced();
    if (next == Further) next = AskWhatToDo();
  }
  place_.answered = true;
  return ending_;
}

TargetQuestion::Next TargetQuestion::End(CopyResult result) {
  ending_ = result;
  return Ended;
}

TargetQuestion::Next TargetQuestion::StatTarget() {
  place_ = {};
  if (Ending ending = HoldTarget(operation_, target_, held_)) return End(*ending);
  reach_ = held_.Reach();
  const IoError error = StatWithAttributes(reach_, place_.old);
  if (error == io::kFault) return AfterQuestion(AskUnwritable(operation_, target_, error));
  // Nothing stands there, or it cannot be reached, which writing will tell.
  return error ? Ended : Further;
}

// Nothing replaces the source itself, a folder, or a description file whose comments travel.
TargetQuestion::Next TargetQuestion::RefuseWhatCannotBeReplaced() {
  switch (SameEntry(source_, reach_) ? FolderMirrors::Same : operation_.mirrors.Compare(source_, target_)) {
    case FolderMirrors::Different:
      break;
    case FolderMirrors::Unknown:
      if (operation_.flags & overwrite::kSkipExisting) return End(kSkipped);
      return AfterQuestion(AskOtherName(operation_, target_, text::kCannotWrite));
    case FolderMirrors::Same:
      if (operation_.kind == OperationKind::Move) {
        place_.action = TargetPlace::LeaveAsIs;
        return Ended;
      }
      if (!(operation_.flags & overwrite::kRenameCopy)) return End(TellOntoItself(operation_));
      target_ = NextCopyName(target_);
      return Anew;
  }
  if (IsLinkOntoItsFile()) return End(TellOntoItself(operation_));
  if (place_.old.IsFolder() && !place_.old.link)
    return AfterQuestion(AskOtherName(operation_, target_, text::kAccessDeniedOnFile));
  return IsCommentFile(target_) ? End(kSkipped) : Further;
}

bool TargetQuestion::IsLinkOntoItsFile() const {
  return entry_.link && !place_.old.link &&
         (SameFile(source_, reach_) || operation_.mirrors.MayBeOne(BehindLinks(source_), target_));
}

TargetQuestion::Next TargetQuestion::AskWhatToDo() {
  const Entry& old = place_.old;
  const bool own = operation_.HasWritten({old.volume, old.inode}, target_);
  // Two sources want one name: the first move must be finished before its copy may be replaced.
  if (own && Stops(operation_.moved.FlushAndDelete(kDone))) return End(kStopped);

  const bool isFresh = !(operation_.flags & kAnswersForAll) && !IsStale(operation_, reach_, old);
  const OverwriteAnswer answer = AskAboutOld(own || dateIsStale_);
  switch (answer) {
    case kSkip:
      return End(kSkipped);
    case kNewName:
      operation_.progress->Names(source_, target_);
      return Anew;
    case kEscape:
    case kCancelAll:
      return End(kStopped);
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
  return CheckAfterAnswer(answer, isFresh);
}

// `anew`: "Overwrite all" and "all older" do not count for this file.
OverwriteAnswer TargetQuestion::AskAboutOld(bool anew) {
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

// While the question was open, the old target may have changed on a volume that showed the user a remembered
// size and date.
TargetQuestion::Next TargetQuestion::CheckAfterAnswer(OverwriteAnswer answer, bool isFresh) {
  const bool byDate =
      !dateIsStale_ && (operation_.flags & (overwrite::kAll | overwrite::kOlder)) == overwrite::kOlder;
  if (isFresh || byDate) {
    if (IsStale(operation_, reach_, place_.old)) {
      dateIsStale_ = byDate;
      return Anew;
    }
    place_.checkedMs = NowMs();
  }
  if (operation_.mirrors.BecameOne(source_, target_) || IsLinkOntoItsFile())
    return End(TellOntoItself(operation_));
  place_.action = answer == kAppend ? TargetPlace::Append : TargetPlace::Replace;
  return Ended;
}

}  // namespace

Ending AskAboutTarget(Operation& operation, std::string_view source, const Entry& entry, std::string& target,
                      TargetPlace& place, bool offerAppend) {
  return TargetQuestion(operation, source, entry, target, place, offerAppend).Run();
}

IoError ChangeTarget(Operation& operation, const HeldPath& target, const TargetPlace& place,
                     const std::function<IoError()>& deed, std::string_view sourceName) {
  const bool checkAgain = place.checkedMs && NowMs() - *place.checkedMs >= kCheckHoldsMs;
  if (checkAgain && IsStale(operation, target.Reach(), place.old)) return io::kAlreadyExists;
  return operation.lock.With(target.Name(), sourceName.empty() ? target.Name() : sourceName, [&] {
    return StillThere(target.Reach(), place.old) ? deed() : io::kAlreadyExists;
  });
}
