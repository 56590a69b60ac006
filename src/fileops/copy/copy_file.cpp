#include "fileops/copy/copy_file.h"

#include <algorithm>
#include <functional>

#include "fileops/copy/file_questions.h"
#include "fileops/copy/finished_copy.h"
#include "fileops/copy/small_file.h"
#include "fileops/copy/special_file.h"
#include "fileops/question_buttons.h"
#include "foundation/files/drives.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/work/warn.h"
#include "panels/write_errors.h"
#include "platform/ascii.h"
#include "platform/clock.h"
#include "platform/files/changing.h"
#include "platform/files/links.h"
#include "platform/files/new_file.h"

namespace {

constexpr std::uint64_t kSmallestPiece = 128 << 10, kLargestPiece = 64 << 20;
constexpr int kPieceMs = 100, kTries = 3;
constexpr int kQuestionMs = 200;  // whatever took longer has asked the user

// Not through a link that has taken the place of the file.
IoError OpenToAppend(File& file, const HeldPath& path) {
  IoError error = io::kDenied;
  if (path.Folder())
    path.Folder()->WithEntry(path.Name(), [&](std::string_view it) { error = file.Open(it, Access::Both); });
  return error;
}

// The steps stand in Run, in their order.
class FileCopy {
 public:
  FileCopy(Operation& operation, const HeldPath& source, std::string_view target)
      : operation_(operation), held_(source), source_(source.Path()), target_(target) {}
  FileCopy(Operation& operation, const HeldPath& source, const Entry& seen, std::string_view target,
           TargetPlace place)
      : FileCopy(operation, source, target) {
    if (seen.link)
      link_ = seen;
    else
      entry_ = seen;
    place_ = std::move(place);
    agreed_ = true;
  }
  EntryResult Run();

 private:
  enum Next {
    Further,  // with the next step
    Anew,     // with the first step: something has changed, or the user has given another name
    Ended,    // `result_` says how
  };
  Next End(CopyResult result);
  Next AfterQuestion(Ending ending) { return ending ? End(*ending) : Anew; }

  Next OpenSource();
  Next ReadToNull();
  Next AskAboutPlace();
  Next HoldPlace();
  Next HardLinkToFirstCopy();
  Next CheckSpace();
  Next Write();

  IoError TryOpenSource();
  bool MayLinkTo(const CopiedFile& first, const HeldPath& firstCopy) const;
  Next DeleteOldFirst();
  Next WriteNew();
  Next Append();
  Next PutInPlace(NewFile& copy);
  Next Unwritable();
  Next Finish(const Entry& written);

  using Undo = std::function<void()>;
  Next CopyContents(File& to, bool writeOut, const Undo& undo);
  IoError CopyPiece(File& to, std::uint64_t most, std::uint64_t& done);
  IoError AtOwnEnd(const File& to, const std::function<IoError()>& deed);
  Next ContentsFailed(IoError error, const Undo& undo);

  bool IsMove() const { return operation_.kind == OperationKind::Move; }
  bool SourceChanged() const;
  Next AgainAfterChange();

  Operation& operation_;
  const HeldPath& held_;
  const std::string& source_;
  std::string target_;
  HeldPath to_;                // the target, as last held
  std::optional<Entry> link_;  // the source itself, when it is a link whose file is copied
  File from_;
  Entry entry_;  // of the source
  TargetPlace place_;
  bool agreed_ = false;  // the user has agreed to `place_`, or there was nothing to ask
  bool spaceAsked_ = false;
  int tries_ = 0;
  std::uint64_t copied_ = 0;
  CopyResult result_ = kDone;
  IoError error_ = 0;
};

// The source is open before the user is asked about the target, so that the question is about a file that can
// be read.
EntryResult FileCopy::Run() {
  for (Next next = Anew; next != Ended;) {
    operation_.progress->Names(source_, target_);
    next = operation_.GoOn() ? OpenSource() : End(kStopped);
    if (next == Further && IsNullTarget(target_)) next = ReadToNull();
    if (next == Further) next = AskAboutPlace();
    if (next == Further) next = HoldPlace();
    if (next == Further) next = HardLinkToFirstCopy();
    if (next == Further) next = CheckSpace();
    if (next == Further) next = Write();
  }
  operation_.FileEnds(static_cast<std::int64_t>(entry_.size), result_ == kDone);
  return {result_, error_, target_};
}

FileCopy::Next FileCopy::End(CopyResult result) {
  result_ = result;
  return Ended;
}

FileCopy::Next FileCopy::OpenSource() {
  const std::uint64_t before = entry_.size;
  while ((error_ = TryOpenSource())) {
    if (Ending ending = AskUnreadable(operation_, source_)) return End(*ending);
    if (!operation_.GoOn()) return End(kStopped);
  }
  // The source has shrunk since the user let it replace the old file: ask again.
  if (place_.action == TargetPlace::Replace && entry_.size < before) agreed_ = false;
  return Further;
}

// A link that has taken the place of the file is not followed.
IoError FileCopy::TryOpenSource() {
  const std::string reach = held_.Reach();
  if (!link_ && !IsNullTarget(target_) && !IsNullTarget(source_)) {
    if (IoError error = StatItself(reach, entry_)) return error;
    return entry_.IsPlainFile() ? OpenListed(from_, held_, entry_) : io::kDenied;
  }
  if (IoError error = from_.Open(reach, Access::Read)) return error;
  return from_.Stat(entry_);
}

// Copying to x:\nul only reads the source.
FileCopy::Next FileCopy::ReadToNull() {
  File nowhere;
  if ((error_ = nowhere.Open(target_, Access::Write)))
    return AfterQuestion(AskUnwritable(operation_, target_, error_));
  return CopyContents(nowhere, false, [] {}) == Ended ? Ended : End(kDone);
}

FileCopy::Next FileCopy::AskAboutPlace() {
  if (agreed_) return Further;
  const std::int64_t begun = NowMs();
  if (Ending ending = AskAboutTarget(operation_, source_, entry_, target_, place_, true)) return End(*ending);
  if (place_.action == TargetPlace::LeaveAsIs) return End(kDone);
  agreed_ = true;
  // During a question the source may have been saved under its name as a new file, so it is opened again.
  return NowMs() - begun > kQuestionMs ? Anew : Further;
}

FileCopy::Next FileCopy::HoldPlace() {
  const Ending ending = HoldTarget(operation_, target_, to_);
  return ending ? End(*ending) : Further;
}

// Hard links stay hard links when all names are moved. Where the volume cannot link, the file is copied.
FileCopy::Next FileCopy::HardLinkToFirstCopy() {
  const CopiedFile* first = link_ ? nullptr : operation_.moved.FirstCopyOf(entry_);
  if (!first) return Further;
  const HeldPath firstCopy(first->target);
  const auto make = [&](std::string_view path) { return MakeHardLink(firstCopy.Reach(), path); };
  const bool linked = MayLinkTo(*first, firstCopy) && PutLink(operation_, to_, place_, make) == 0;
  return linked ? Finish(first->copy) : Further;
}

bool FileCopy::MayLinkTo(const CopiedFile& first, const HeldPath& firstCopy) const {
  if (place_.action == TargetPlace::Append) return false;
  if (place_.action == TargetPlace::Replace && operation_.mirrors.MayBeOne(source_, target_)) return false;
  // A FUSE mount of several volumes may show two files with equal numbers.
  const bool mayDiffer = !operation_.VolumeFacts(entry_.volume, source_).ShowsOwnFilesOnly() ||
                         operation_.moved.MayBeRewritten(first.from, entry_);
  if (mayDiffer && !operation_.moved.HoldsContents(firstCopy.Reach(), held_.Reach())) return false;
  return StillThere(firstCopy.Reach(), first.copy);
}

// Asked only when the sum of all files did not fit.
FileCopy::Next FileCopy::CheckSpace() {
  if (!operation_.checkFreeSpace || spaceAsked_) return Further;
  const std::uint64_t free = GetDiskFree(FolderOf(target_));
  if (free >= entry_.size) return Further;
  spaceAsked_ = true;
  const Entry& old = place_.old;
  const bool fitsInPlace = place_.action == TargetPlace::Replace && !old.link && old.hardLinks == 1 &&
                           free + old.allocated >= entry_.size;
  const std::string text = fitsInPlace ? FormatText(text::kFitsOnlyInPlace, ShortPath(target_))
                                       : LoadLangString(text::kNotEnoughSpace);
  using Buttons = buttons::YesNoSkip;
  const int answer = AskUser(operation_.host, text, LoadLangString(Buttons::kText));
  if (answer != Buttons::kYes) return End(answer == Buttons::kSkip ? kSkipped : kStopped);
  // Source, target and free space may have changed during the question.
  if (OpenSource() == Ended) return Ended;
  if (!agreed_) return Anew;
  if (HoldPlace() == Ended) return Ended;
  return fitsInPlace && GetDiskFree(FolderOf(target_)) < entry_.size ? DeleteOldFirst() : Further;
}

// The new file fits only into the space of the old one, and the user has agreed.
FileCopy::Next FileCopy::DeleteOldFirst() {
  if (SameFile(source_, target_) || operation_.mirrors.MayBeOne(source_, target_))
    return End(TellOntoItself(operation_));
  error_ = ChangeTarget(operation_, to_, place_, [&] { return Remove(to_.Reach(), true); });
  if (!error_) {
    place_.action = TargetPlace::Create;
    return Further;
  }
  agreed_ = spaceAsked_ = false;
  return error_ == io::kAlreadyExists ? Anew : AfterQuestion(AskUnwritable(operation_, target_, error_));
}

FileCopy::Next FileCopy::Write() {
  if (place_.action != TargetPlace::Create && operation_.mirrors.BecameOne(source_, target_))
    return End(TellOntoItself(operation_));
  return place_.action == TargetPlace::Append ? Append() : WriteNew();
}

// The user may have given a new name: what stands there has not been asked about.
FileCopy::Next FileCopy::Unwritable() {
  const std::string before = target_;
  const Ending ending = AskUnwritable(operation_, target_, error_);
  agreed_ = target_ == before;
  return AfterQuestion(ending);
}

FileCopy::Next FileCopy::WriteNew() {
  const CopyStyle style = StyleOf(operation_, entry_.volume, source_);
  const std::string folder(FolderOf(target_));
  const HeldPath begun = to_;  // outlasts a hidden name in its folder
  NewFile copy;
  if ((error_ = copy.Create(FolderOf(begun.Reach()), FirstMode(entry_, style)))) return Unwritable();
  Entry made;
  if ((error_ = copy.Contents().Stat(made))) return Unwritable();
  const bool removable = operation_.VolumeFacts(made.volume, folder).kind == VolumeKind::Removable;
  const Undo undo = [&] { copy.Discard(); };
  if (CopyContents(copy.Contents(), removable || IsMove(), undo) == Ended) return Ended;
  if (SourceChanged()) {
    undo();
    return AgainAfterChange();
  }

  if (place_.action == TargetPlace::Replace && !place_.old.link && !style.access)
    (void)CopyOwner(to_.Reach(), copy.Path());
  CopyFileProperties(source_, from_, entry_, style, copy);
  if ((error_ = copy.Finish(entry_.modified))) return ContentsFailed(error_, undo);
  const Next next = PutInPlace(copy);
  made.size = copied_;
  return next == Further ? Finish(made) : next;
}

// A move copies a source again that was written to meanwhile: it must not be deleted with contents that its
// copy lacks. A copy does so only when the source has become shorter since the user let it replace the old
// file.
bool FileCopy::SourceChanged() const {
  if (!IsMove()) return place_.action == TargetPlace::Replace && from_.Size() < entry_.size;
  Entry now;
  return from_.Stat(now) != 0 || !Unchanged(entry_, now) || (now.size > 0 && now.size != copied_);
}

FileCopy::Next FileCopy::AgainAfterChange() {
  if (++tries_ < kTries) return Anew;
  tries_ = 0;
  error_ = io::kInUse;
  return AfterQuestion(AskUnreadable(operation_, source_));
}

// Gives the complete copy its name. Whatever has appeared or changed under that name meanwhile is asked
// about, never replaced.
FileCopy::Next FileCopy::PutInPlace(NewFile& copy) {
  const auto replace = [&] { return copy.Replace(to_.Reach()); };
  for (;;) {
    if (HoldPlace() == Ended) return Ended;
    error_ = place_.action == TargetPlace::Replace ? ChangeTarget(operation_, to_, place_, replace)
                                                   : copy.GiveName(to_.Reach());
    if (!error_) return Further;
    if (!operation_.GoOn()) return End(kStopped);
    const std::string before = target_;
    if (!IsNameTaken(error_)) {
      if (Ending ending = AskUnwritable(operation_, target_, error_)) return End(*ending);
    }
    if (IsNameTaken(error_) || target_ != before) {
      if (Ending ending = AskAboutTarget(operation_, source_, entry_, target_, place_, false))
        return End(*ending);
      if (place_.action == TargetPlace::LeaveAsIs) return End(kDone);
    }
    // The new name may lie on another volume, and the source may have been saved during the question: write
    // the copy again. If the source has gone, this may be the only copy, so it stays.
    Entry now;
    const bool saved = Stat(held_.Reach(), now) == 0 && !Unchanged(entry_, now);
    if (saved || FolderOf(target_) != FolderOf(before)) return Anew;
  }
}

FileCopy::Next FileCopy::Append() {
  const bool endUnknown = IsStale(operation_, to_.Reach(), place_.old);
  File to;
  error_ = endUnknown ? io::kFault : OpenToAppend(to, to_);
  // After it was opened: an open file cannot be swapped any more, not even for the source.
  agreed_ = StillThere(to_.Reach(), place_.old);
  if (!agreed_) return Anew;
  if (error_) return Unwritable();
  Entry made;
  if ((error_ = to.Stat(made))) return Unwritable();
  const std::uint64_t oldSize = made.size;
  const Undo undo = [&] {
    if (error_ != io::kInUse) (void)AtOwnEnd(to, [&] { return to.SetSize(oldSize); });
  };
  to.WriteOnlyAtEnd();
  if ((error_ = to.Seek(oldSize))) return ContentsFailed(error_, undo);
  if (CopyContents(to, false, undo) == Ended) return Ended;
  if (SourceChanged()) {
    undo();
    return AgainAfterChange();
  }
  if ((error_ = to.Flush())) return ContentsFailed(error_, undo);
  error_ = to.Stat(made);
  if (!error_ && made.size != oldSize + copied_) error_ = io::kInUse;
  if (error_) return ContentsFailed(error_, undo);
  if ((error_ = to.Close())) {
    if (OpenToAppend(to, to_) == 0 && to.Seek(std::min(to.Size(), oldSize + copied_)) == 0) undo();
    return ContentsFailed(error_, [] {});
  }
  to_.Folder()->WithEntry(to_.Name(), [&](std::string_view file) { (void)SetTime(file, entry_.modified); });
  return Finish(made);
}

// Runs `deed` only while the file ends where we wrote last; io::kInUse when another program has appended.
IoError FileCopy::AtOwnEnd(const File& to, const std::function<IoError()>& deed) {
  return operation_.lock.With(to_.Name(), to_.Name(), [&] {
    const std::uint64_t ownEnd = to.Position();
    return to.Size() == ownEnd ? deed() : io::kInUse;  // the size is asked last, right before the deed
  });
}

IoError FileCopy::CopyPiece(File& to, std::uint64_t most, std::uint64_t& done) {
  if (place_.action != TargetPlace::Append) return CopyRange(from_, to, most, done);
  return AtOwnEnd(to, [&] {
    const std::uint64_t begin = to.Position();
    const IoError error = CopyRange(from_, to, std::min(most, kSmallestPiece), done);
    return to.Position() == begin + done ? error : io::kInUse;
  });
}

std::uint64_t SmallestPiece(const Entry& source, const File& to) {
  if (source.size <= kSmallestPiece) return kSmallestPiece;
  const auto settings = CurrentSettings();
  Entry target;
  const bool sameVolume = to.Stat(target) == 0 && target.volume == source.volume;
  return std::max<std::uint64_t>(kSmallestPiece,
                                 sameVolume ? settings->copyBlockBytes : settings->copyBlockBytesOther);
}

// Further: all is copied. Before the user hears of a failure, `undo` takes back what was written: nobody
// knows when he will answer.
FileCopy::Next FileCopy::CopyContents(File& to, bool writeOut, const Undo& undo) {
  const auto size = static_cast<std::int64_t>(entry_.size);
  // Reserves the space, so the file is not scattered. A refusal is no error yet: a copy that shares its
  // source's blocks needs none.
  if (entry_.size >= kSmallFile && entry_.allocated >= entry_.size && to.Position() == 0)
    (void)to.Reserve(entry_.size);
  const std::uint64_t least = SmallestPiece(entry_, to);
  std::uint64_t piece = least;
  copied_ = 0;
  operation_.FileBegins(size);
  for (;;) {
    if (!operation_.progress->GoOn()) {
      undo();
      (void)operation_.GoOn();  // shows "User abort!"
      return End(kStopped);
    }
    if (const std::int64_t limit = operation_.progress->SpeedLimit(); limit > 0)
      piece = std::clamp<std::uint64_t>(limit / 10, 1024, 1 << 20);
    const std::int64_t begun = NowMs();
    std::uint64_t now = 0;
    error_ = CopyPiece(to, piece, now);
    copied_ += now;
    if (!error_ && writeOut) error_ = to.WriteOut();
    if (error_) return ContentsFailed(error_, undo);
    if (now == 0) return Further;
    operation_.FileGoesOn(size, static_cast<std::int64_t>(copied_));
    const std::int64_t took = NowMs() - begun;
    if (took < kPieceMs / 2)
      piece = std::min(piece * 2, kLargestPiece);
    else if (took > kPieceMs * 2)
      piece = std::max(piece / 2, least);
  }
}

// The error does not say whether reading or writing failed; one more read of the source tells.
FileCopy::Next FileCopy::ContentsFailed(IoError error, const Undo& undo) {
  char probe;
  std::size_t done = 0;
  const bool unreadable = error != io::kDiskFull && from_.ReadAt(from_.Position(), &probe, 1, done) != 0;
  undo();
  if (unreadable) {
    const int answer = AskUser(operation_.host, FormatText(text::kCannotRead, ShortPath(source_)),
                               LoadLangString(buttons::SkipCancel::kText), BeepKind::Warning);
    return End(answer == buttons::SkipCancel::kSkip ? kSkipped : kStopped);
  }
  const bool shared = error == io::kInUse && place_.action == TargetPlace::Append;
  Warn(operation_.host, error == io::kDiskFull ? LoadLangString(text::kDiskFull)
                        : shared               ? FormatText(text::kWrittenByOthers, ShortPath(target_))
                                               : UnwrittenText(error, target_));
  return End(kStopped);
}

FileCopy::Next FileCopy::Finish(const Entry& written) {
  (void)from_.Close();
  return End(BookCopy(operation_, {held_, link_.value_or(entry_), target_,
                                   IsMove() ? AsVolumeShows(to_.Reach(), written) : written}));
}

}  // namespace

EntryResult CopyOneFile(Operation& operation, const HeldPath& source, std::string_view target) {
  Entry entry;
  const bool found = Stat(source.Reach(), entry) == 0 && !IsNullTarget(target);
  if (found && (entry.link || !(entry.IsPlainFile() || entry.IsFolder())))
    return CopySpecialFile(operation, source, entry, std::string(target));
  if (found && entry.size <= kSmallFile && MayCopySmallFile(operation, entry) && operation.GoOn()) {
    SmallFile file{.source = source,
                   .target = std::string(target),
                   .mayExist = true,
                   .sourceGoes = operation.kind == OperationKind::Move};
    HeldPath held;
    if (Ending ending = HoldTarget(operation, target, held)) return {*ending, 0, file.target};
    CopySmallFile(file, held, StyleOf(operation, entry.volume, source.Path()));
    if (file.done) return {TakeOverCopy(operation, file), 0, file.target};
  }
  return FileCopy(operation, source, target).Run();
}

EntryResult CopyToPlace(Operation& operation, const HeldPath& source, const Entry& seen,
                        std::string_view target, TargetPlace place) {
  return FileCopy(operation, source, seen, target, std::move(place)).Run();
}

bool IsNullTarget(std::string_view path) {
  return path.size() == 6 && path[1] == ':' && SameNoCase(path.substr(2), "\\nul");
}
