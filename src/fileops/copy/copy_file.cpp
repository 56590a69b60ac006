#include "fileops/copy/copy_file.h"

#include <algorithm>
#include <functional>
#include <memory>

#include "fileops/copy/file_questions.h"
#include "fileops/file_texts.h"
#include "foundation/files/drives.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "panels/write_errors.h"
#include "platform/ascii.h"
#include "platform/clock.h"
#include "platform/files/links.h"

namespace {

constexpr std::uint64_t kSmallestPiece = 128 << 10, kLargestPiece = 64 << 20;
constexpr std::uint64_t kSmallFile = 1 << 20;
constexpr int kPieceMs = 100, kTries = 3;
constexpr int kQuestionMs = 200;  // nobody answers sooner
constexpr int kWrittenByOthers = 30204;
constexpr std::uint32_t kRights = 0777, kRightsOfOwner = 0700, kOwnerMayWrite = 0600;

std::uint32_t ModeOf(const Entry& entry, const CopyStyle& style) {
  return (entry.mode & kRights) | (style.dropReadOnly && (entry.attr & attr::kReadOnly) ? 0200 : 0);
}

// While it is written, the copy is never more open than its source; its owner may write to it in any case.
// Where only another user may change its mode, this one stays: a program remains a program.
std::uint32_t FirstMode(const Entry& entry, const CopyStyle& style) {
  return (ModeOf(entry, style) & (style.access ? kRightsOfOwner : kRights)) | kOwnerMayWrite;
}

// Rights and attributes of a complete copy that has no name yet. What the volume or the user's rights do not
// allow is left out.
void TakeAlong(std::string_view path, const File& from, const Entry& entry, const CopyStyle& style,
               NewFile& copy) {
  const std::string source = from.Reach(path);  // its name may be another file's by now
  const std::string target = copy.Path();
  if (style.userAttributes && from.HasUserAttributes()) (void)CopyUserAttributes(source, target);
  const std::uint8_t attributes = entry.OwnAttributes();
  if (attributes & (attr::kHidden | attr::kSystem))
    (void)SetAttributes(target, (attributes | attr::kArchive) & ~attr::kReadOnly);
  Entry now;
  if (style.access) {
    (void)CopyAccess(source, target);
    if (ModeOf(entry, style) != (entry.mode & kRights)) (void)SetMode(target, entry.mode | 0200);
  } else if (const std::uint32_t mode = ModeOf(entry, style);
             (mode & kOwnerMayWrite) != kOwnerMayWrite && copy.Contents().Look(now) == 0) {
    (void)SetMode(target, now.mode & (mode | ~kOwnerMayWrite) & kRights);
  }
}

IoError OpenListed(File& file, const HeldPath& path, Entry& entry) {
  return path.Folder() ? file.OpenListed(path.Name(), *path.Folder(), entry)
                       : file.OpenListed(path.Path(), entry);
}

// What must stand at the target for the source to go: the file that was written, with the times that it got
// there.
Entry AsWritten(std::string_view target, Entry written) {
  Entry there;
  if (StatItself(target, there) != 0) return written;
  written.modified = there.modified;
  written.touched = there.touched;
  written.names = there.names;
  return written;
}

// The copy has its name.
CopyResult Arrived(Operation& operation, CopiedFile file) {
  operation.NoteWritten({file.copy.volume, file.copy.inode}, file.target);
  if (operation.kind == OperationKind::Move) return operation.moved.Add(std::move(file));
  operation.comments.Copied(file.source.Path(), file.target);
  return operation.FilesWritten(file.copy.volume, FolderOf(file.target),
                                static_cast<std::int64_t>(file.copy.size));
}

// Not through a link that has taken the place of the file.
IoError OpenToAppend(File& file, const HeldPath& path) {
  IoError error = io::kDenied;
  if (path.Folder())
    path.Folder()->WithEntry(path.Name(), [&](std::string_view it) { error = file.Open(it, Access::Both); });
  return error;
}

class FileCopy {
 public:
  FileCopy(Operation& operation, const HeldPath& source, std::string_view target)
      : operation_(operation), held_(source), source_(source.Path()), target_(target) {}
  // With everything about the target already asked, for a source that was seen so. Of a link it copies what
  // that names.
  FileCopy(Operation& operation, const HeldPath& source, const Entry& seen, std::string_view target,
           TargetPlace place)
      : FileCopy(operation, source, target) {
    if (seen.link)
      link_ = seen;
    else
      entry_ = seen;
    place_ = std::move(place);
    settled_ = true;
  }
  EntryResult Run();

 private:
  bool IsMove() const { return operation_.kind == OperationKind::Move; }
  CopyResult Copy();
  Ending OpenSource();
  IoError TryOpenSource();
  Ending CheckSpace();
  Ending Write();  // one attempt; nothing: once more, perhaps under another name
  bool LinkToTwin();
  Ending Unwritable();
  Ending WriteNew();
  Ending Append();
  IoError AtOwnEnd(const File& to, const std::function<IoError()>& deed);
  Ending Drop();
  using Undo = std::function<void()>;
  Ending CopyContents(File& to, bool writeOut, const Undo& undo);
  IoError CopyPiece(File& to, std::uint64_t most, std::uint64_t& done);
  Ending ContentsFailed(IoError error, const Undo& undo);
  bool SourceChanged();
  bool ReplacesWithLess() const;
  Ending AgainAfterChange();
  Ending PutInPlace(NewFile& copy);
  CopyResult Done(const Entry& written);

  Operation& operation_;
  const HeldPath& held_;
  const std::string& source_;
  std::string target_;
  HeldPath to_;                // the target, as last held
  std::optional<Entry> link_;  // the source itself, when it is one
  File from_;
  Entry entry_;  // of the source
  TargetPlace place_;
  bool settled_ = false, spaceAsked_ = false;
  int tries_ = 0;
  std::uint64_t copied_ = 0;
  IoError error_ = 0;
};

EntryResult FileCopy::Run() {
  const CopyResult result = Copy();
  operation_.FileEnds(static_cast<std::int64_t>(entry_.size), result == kDone);
  return {result, error_, target_};
}

CopyResult FileCopy::Copy() {
  for (;;) {
    operation_.progress->Names(source_, target_);
    if (!operation_.GoOn()) return kAborted;
    if (Ending ending = OpenSource()) return *ending;
    if (IsNullTarget(target_)) {
      if (Ending ending = Drop()) return *ending;
      continue;
    }
    if (!settled_) {
      const std::int64_t begun = NowMs();
      if (Ending ending = SettleTarget(operation_, source_, entry_, target_, place_, true)) return *ending;
      if (place_.way == TargetPlace::Same) return kDone;
      settled_ = true;
      if (NowMs() - begun > kQuestionMs) continue;  // the source may have been saved anew meanwhile
    }
    if (Ending ending = HoldTarget(operation_, target_, to_)) return *ending;
    if (LinkToTwin()) return Done(operation_.moved.TwinOf(entry_)->copy);
    if (Ending ending = CheckSpace()) return *ending;
    if (!settled_) continue;
    if (Ending ending = Write()) return *ending;
  }
}

Ending FileCopy::OpenSource() {
  const std::uint64_t before = entry_.size;
  while ((error_ = TryOpenSource())) {
    if (Ending ending = AskUnreadable(operation_, source_)) return ending;
    if (!operation_.GoOn()) return kAborted;
  }
  // To let less than he was shown replace the old file is for the user to say.
  if (place_.way == TargetPlace::Replace && entry_.size < before) settled_ = false;
  return std::nullopt;
}

// A link that has taken the place of the file is not followed.
IoError FileCopy::TryOpenSource() {
  const std::string reach = held_.Reach();
  if (!link_ && !IsNullTarget(target_) && !IsNullTarget(source_)) {
    if (IoError error = StatItself(reach, entry_)) return error;
    return entry_.IsPlainFile() ? OpenListed(from_, held_, entry_) : io::kDenied;
  }
  if (IoError error = from_.Open(reach, Access::Read)) return error;
  return from_.Look(entry_);
}

// Two names of one file stay that when both are moved. Where it fails, the file is copied.
bool FileCopy::LinkToTwin() {
  const CopiedFile* twin = link_ ? nullptr : operation_.moved.TwinOf(entry_);
  if (!twin || place_.way == TargetPlace::Append) return false;
  if (place_.way == TargetPlace::Replace && operation_.views.MayBeOne(source_, target_)) return false;
  const HeldPath first(twin->target);
  // A view of several volumes may show two files with equal numbers.
  const bool mayDiffer = !operation_.VolumeFacts(entry_.volume, source_).ShowsOwnFilesOnly() ||
                         operation_.moved.MayBeRewritten(twin->from, entry_);
  if (mayDiffer && !operation_.moved.HoldsContents(first.Reach(), held_.Reach())) return false;
  const auto make = [&](std::string_view path) { return MakeHardLink(first.Reach(), path); };
  return StillThere(first.Reach(), twin->copy) && PutLink(operation_, to_, place_, make) == 0;
}

// Asked only when the sum of all files did not fit.
Ending FileCopy::CheckSpace() {
  if (!operation_.checkFreeSpace || spaceAsked_) return std::nullopt;
  const std::uint64_t free = GetDiskFree(FolderOf(target_));
  if (free >= entry_.size) return std::nullopt;
  spaceAsked_ = true;
  const Entry& old = place_.old;
  const bool inPlace = place_.way == TargetPlace::Replace && !old.link && old.names == 1 &&
                       free + old.allocated >= entry_.size;
  const std::string text = inPlace ? FormatText(file_text::kFitsOnlyInPlace, ShortPath(target_))
                                   : LoadLangString(file_text::kNotEnoughSpace);
  using Buttons = buttons::YesNoSkip;
  const int answer = AskUser(operation_.host, text, LoadLangString(Buttons::kText));
  if (answer != Buttons::kYes) return answer == Buttons::kSkip ? kSkipped : kCancelled;
  if (Ending ending = OpenSource()) return ending;
  if (!settled_) return std::nullopt;
  if (Ending ending = HoldTarget(operation_, target_, to_)) return ending;
  if (!inPlace || GetDiskFree(FolderOf(target_)) >= entry_.size) return std::nullopt;
  if (SameFile(source_, target_) || operation_.views.MayBeOne(source_, target_))
    return TellOntoItself(operation_);
  error_ = ChangeTarget(operation_, to_, place_, [&] { return Remove(to_.Reach(), true); });
  if (!error_) {
    place_.way = TargetPlace::New;
    return std::nullopt;
  }
  settled_ = spaceAsked_ = false;
  return error_ == io::kAlreadyExists ? Ending() : AskUnwritable(operation_, target_, error_);
}

Ending FileCopy::Write() {
  // While the folder was write-protected, nobody could tell.
  if (place_.way != TargetPlace::New && operation_.views.MayBeOne(source_, target_))
    return TellOntoItself(operation_);
  return place_.way == TargetPlace::Append ? Append() : WriteNew();
}

// A new name that the user gives must be settled anew.
Ending FileCopy::Unwritable() {
  const std::string before = target_;
  const Ending ending = AskUnwritable(operation_, target_, error_);
  settled_ = target_ == before;
  return ending;
}

Ending FileCopy::WriteNew() {
  CopyStyle style = StyleOf(operation_, entry_.volume, source_);
  const std::string folder(FolderOf(target_));
  const HeldPath begun = to_;  // outlasts a hidden name in its folder
  NewFile copy;
  if ((error_ = copy.Create(FolderOf(begun.Reach()), FirstMode(entry_, style)))) return Unwritable();
  Entry made;
  if ((error_ = copy.Contents().Look(made))) return Unwritable();
  const bool removable = operation_.VolumeFacts(made.volume, folder).kind == VolumeKind::Removable;
  const Undo undo = [&] { copy.Discard(); };
  if (Ending ending = CopyContents(copy.Contents(), removable || IsMove(), undo)) return ending;
  if (SourceChanged()) {
    undo();
    return AgainAfterChange();
  }

  if (place_.way == TargetPlace::Replace && !place_.old.link && !style.access)
    (void)CopyOwner(to_.Reach(), copy.Path());
  TakeAlong(source_, from_, entry_, style, copy);
  if ((error_ = copy.Finish(entry_.modified))) return ContentsFailed(error_, undo);
  if (Ending ending = PutInPlace(copy); ending != kDone || place_.way == TargetPlace::Same) return ending;
  made.size = copied_;
  return Done(made);
}

// A source that somebody writes to while it is moved is copied again: it must not be deleted with contents
// that its copy lacks.
bool FileCopy::SourceChanged() {
  Entry now;
  if (!IsMove()) return ReplacesWithLess();
  return from_.Look(now) != 0 || !Unchanged(entry_, now) || (now.size > 0 && now.size != copied_);
}

// The source has become shorter since the user let it replace the old file.
bool FileCopy::ReplacesWithLess() const {
  return place_.way == TargetPlace::Replace && from_.Size() < entry_.size;
}

Ending FileCopy::AgainAfterChange() {
  if (++tries_ < kTries) return std::nullopt;
  tries_ = 0;
  error_ = io::kInUse;
  return AskUnreadable(operation_, source_);
}

// The name is given only now. Whatever has appeared or changed under it meanwhile is asked about, never
// replaced. Nothing: it must be written anew.
Ending FileCopy::PutInPlace(NewFile& copy) {
  const auto replace = [&] { return copy.Replace(to_.Reach()); };
  for (;;) {
    if (Ending ending = HoldTarget(operation_, target_, to_)) return ending;
    error_ = place_.way == TargetPlace::Replace ? ChangeTarget(operation_, to_, place_, replace)
                                                : copy.GiveName(to_.Reach());
    if (!error_) return kDone;
    if (!operation_.GoOn()) return kAborted;
    const std::string before = target_;
    if (!IsNameTaken(error_)) {
      if (Ending ending = AskUnwritable(operation_, target_, error_)) return ending;
    }
    if (IsNameTaken(error_) || target_ != before) {
      if (Ending ending = SettleTarget(operation_, source_, entry_, target_, place_, false)) return ending;
      if (place_.way == TargetPlace::Same) return kDone;
    }
    // Perhaps on another volume, or the source was saved during the question. If it has gone, this may be the
    // only copy.
    Entry now;
    const bool saved = Stat(held_.Reach(), now) == 0 && !Unchanged(entry_, now);
    if (saved || FolderOf(target_) != FolderOf(before)) return std::nullopt;
  }
}

Ending FileCopy::Append() {
  const bool endUnknown = ViewIsStale(operation_, to_.Reach(), place_.old);
  File to;
  error_ = endUnknown ? io::kFault : OpenToAppend(to, to_);
  // Only now: what is open cannot be swapped any more, not even for the source.
  settled_ = StillThere(to_.Reach(), place_.old);
  if (!settled_) return std::nullopt;
  if (error_) return Unwritable();
  Entry made;
  if ((error_ = to.Look(made))) return Unwritable();
  const std::uint64_t oldSize = made.size;
  const Undo undo = [&] {
    if (error_ != io::kInUse) (void)AtOwnEnd(to, [&] { return to.SetSize(oldSize); });
  };
  to.WriteOnlyAtEnd();
  if ((error_ = to.Seek(oldSize))) return ContentsFailed(error_, undo);
  if (Ending ending = CopyContents(to, false, undo)) return ending;
  if (SourceChanged()) {
    undo();
    return AgainAfterChange();
  }
  if ((error_ = to.Flush())) return ContentsFailed(error_, undo);
  error_ = to.Look(made);
  if (!error_ && made.size != oldSize + copied_) error_ = io::kInUse;
  if (error_) return ContentsFailed(error_, undo);
  if ((error_ = to.Close())) {
    if (OpenToAppend(to, to_) == 0 && to.Seek(std::min(to.Size(), oldSize + copied_)) == 0) undo();
    return ContentsFailed(error_, [] {});
  }
  to_.Folder()->WithEntry(to_.Name(), [&](std::string_view file) { (void)SetTime(file, entry_.modified); });
  return Done(made);
}

// What somebody else has appended meanwhile is neither written over nor cut off: io::kInUse.
IoError FileCopy::AtOwnEnd(const File& to, const std::function<IoError()>& deed) {
  return operation_.lock.With(to_.Name(), to_.Name(), [&] {
    const std::uint64_t ownEnd = to.Position();
    return to.Size() == ownEnd ? deed() : io::kInUse;  // the look comes last, right before the deed
  });
}

IoError FileCopy::CopyPiece(File& to, std::uint64_t most, std::uint64_t& done) {
  if (place_.way != TargetPlace::Append) return CopyRange(from_, to, most, done);
  return AtOwnEnd(to, [&] {
    const std::uint64_t begin = to.Position();
    const IoError error = CopyRange(from_, to, std::min(most, kSmallestPiece), done);
    return to.Position() == begin + done ? error : io::kInUse;
  });
}

Ending FileCopy::Drop() {
  File nowhere;
  if ((error_ = nowhere.Open(target_, Access::Write))) return AskUnwritable(operation_, target_, error_);
  if (Ending ending = CopyContents(nowhere, false, [] {})) return ending;
  return kDone;
}

std::uint64_t SmallestPiece(const Entry& source, const File& to) {
  if (source.size <= kSmallestPiece) return kSmallestPiece;
  const auto settings = CurrentSettings();
  Entry target;
  const bool sameVolume = to.Look(target) == 0 && target.volume == source.volume;
  return std::max<std::uint64_t>(kSmallestPiece,
                                 sameVolume ? settings->copyBlockBytes : settings->copyBlockBytesOther);
}

// What was written is undone before the user hears of an end: nobody knows when he will answer.
Ending FileCopy::CopyContents(File& to, bool writeOut, const Undo& undo) {
  const auto size = static_cast<std::int64_t>(entry_.size);
  // Keeps the file in one piece. What does not fit shows when it is written: a copy may share its blocks.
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
      return kAborted;
    }
    if (const std::int64_t limit = operation_.progress->SpeedLimit(); limit > 0)
      piece = std::clamp<std::uint64_t>(limit / 10, 1024, 1 << 20);
    const std::int64_t begun = NowMs();
    std::uint64_t now = 0;
    error_ = CopyPiece(to, piece, now);
    copied_ += now;
    if (!error_ && writeOut) error_ = to.WriteOut();
    if (error_) return ContentsFailed(error_, undo);
    if (now == 0) return std::nullopt;
    operation_.FileGoesOn(size, static_cast<std::int64_t>(copied_));
    const std::int64_t took = NowMs() - begun;
    if (took < kPieceMs / 2)
      piece = std::min(piece * 2, kLargestPiece);
    else if (took > kPieceMs * 2)
      piece = std::max(piece / 2, least);
  }
}

// The error does not say whether reading or writing failed; one more read of the source tells.
Ending FileCopy::ContentsFailed(IoError error, const Undo& undo) {
  char probe;
  std::size_t done = 0;
  const bool unreadable = error != io::kDiskFull && from_.ReadAt(from_.Position(), &probe, 1, done) != 0;
  undo();
  if (unreadable) {
    const int answer = AskUser(operation_.host, FormatText(file_text::kCannotRead, ShortPath(source_)),
                               LoadLangString(buttons::SkipCancel::kText), BeepKind::Warning);
    return answer == buttons::SkipCancel::kSkip ? kSkipped : kAborted;
  }
  const bool shared = error == io::kInUse && place_.way == TargetPlace::Append;
  TellUser(operation_.host, error == io::kDiskFull ? LoadLangString(file_text::kDiskFull)
                            : shared               ? FormatText(kWrittenByOthers, ShortPath(target_))
                                                   : UnwrittenText(error, target_));
  return kAborted;
}

CopyResult FileCopy::Done(const Entry& written) {
  (void)from_.Close();
  return Arrived(operation_, {held_, link_.value_or(entry_), target_,
                              IsMove() ? AsWritten(to_.Reach(), written) : written});
}

// A link itself, or a pipe, socket or device.
EntryResult CopySpecialFile(Operation& operation, const HeldPath& source, const Entry& entry,
                            std::string target) {
  const std::string reach = source.Reach();
  TargetPlace place;
  Entry link, copy;
  const auto make = [&](std::string_view path) {
    IoError error = StatItself(reach, link);
    const bool withAccess = operation.copyAccess || operation.kind == OperationKind::Move;
    if (!error) error = entry.link ? CopyLink(reach, path) : CopySpecial(reach, path, withAccess);
    if (error) return error;
    if (entry.link && withAccess) (void)CopyLinkOwner(reach, path);
    return StatItself(path, copy);
  };
  for (IoError error = 0;;) {
    operation.progress->Names(source.Path(), target);
    if (!operation.GoOn()) return {kAborted, error, target};
    if (Ending ending = SettleTarget(operation, source.Path(), entry, target, place, false))
      return {*ending, error, target};
    if (place.way == TargetPlace::Same) return {kDone, 0, target};
    HeldPath held;
    if (Ending ending = HoldTarget(operation, target, held)) return {*ending, error, target};
    error = PutLink(operation, held, place, make);
    if (!error) return {Arrived(operation, {source, link, target, copy}), 0, target};
    if (IsNameTaken(error)) continue;
    // A volume without links takes the contents; a folder's could be without end, and a pipe's are refused.
    const bool noLinks = error == io::kNotSupported;
    if (noLinks && !entry.IsFolder()) return FileCopy(operation, source, link, target, place).Run();
    if (Ending ending = noLinks ? AskFolderLink(operation, target) : AskUnwritable(operation, target, error))
      return {*ending, error, target};
  }
}

}  // namespace

IoError PutLink(Operation& operation, const HeldPath& target, const TargetPlace& place,
                const std::function<IoError(std::string_view path)>& make) {
  const std::string reach = target.Reach();
  if (place.way == TargetPlace::New) return make(reach);
  const std::string beside = HiddenNameBeside(reach);
  IoError error = make(beside);
  const auto replace = [&] { return Replace(beside, reach, true); };
  if (!error && (error = ChangeTarget(operation, target, place, replace))) (void)Remove(beside, true);
  return error;
}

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

CopyStyle StyleOf(Operation& operation, std::uint64_t sourceVolume, std::string_view source) {
  const bool disc = operation.VolumeFacts(sourceVolume, source).kind == VolumeKind::Cd ||
                    (source.size() > 1 && source[1] == ':' && IsCdDrive(source[0]));
  return {.access = operation.copyAccess || operation.kind == OperationKind::Move,
          .userAttributes = CurrentSettings()->copyStreams,
          .dropReadOnly = disc};
}

bool IsNullTarget(std::string_view path) {
  return path.size() == 6 && path[1] == ':' && SameNoCase(path.substr(2), "\\nul");
}

void CopySmallFile(SmallFile& file, const HeldPath& target, const CopyStyle& style) {
  // Left uninitialised, so only the pages that are used take memory.
  thread_local const std::unique_ptr<char[]> buffer(new char[kSmallFile + 1]);
  const std::string reach = target.Reach();
  Entry there;
  if (file.mayExist && Stat(reach, there) == 0) return;
  File from;
  if (OpenListed(from, file.source, file.from) != 0) return;
  const Entry& entry = file.from;
  const bool hasHoles = entry.size >= 65536 && entry.allocated < entry.size;
  std::size_t count = 0;
  if (entry.size > kSmallFile || hasHoles) return;
  // To its end: files made by the system on the fly, and some views, say less than they hold.
  if (from.ReadAt(0, buffer.get(), kSmallFile + 1, count) != 0) return;
  if (count > kSmallFile) return;
  if (file.sourceGoes && (from.Look(there) != 0 || !Unchanged(entry, there) || count != entry.size)) return;

  NewFile copy;
  if (copy.Create(FolderOf(reach), FirstMode(entry, style)) != 0) return;
  if (copy.Contents().Write(buffer.get(), count) != 0 || copy.Contents().Look(file.copy) != 0) return;
  file.copy.size = count;  // not what a volume says that has lost some of it
  TakeAlong(file.source.Path(), from, entry, style, copy);
  if (copy.Finish(entry.modified) != 0 || copy.GiveName(reach) != 0) return;
  if (file.sourceGoes) file.copy = AsWritten(reach, file.copy);
  file.done = true;
}

// To open a pipe or device can already make it act.
bool MayCopySmallFile(const Operation& operation, const Entry& entry) {
  const bool hardLinked =
      operation.kind == OperationKind::Move && (entry.names > 1 || operation.moved.TwinOf(entry));
  return entry.IsPlainFile() && !entry.link && !hardLinked && !operation.checkFreeSpace &&
         operation.progress->SpeedLimit() == 0;
}

CopyResult TakeOverCopy(Operation& operation, const SmallFile& file) {
  operation.progress->Names(file.source.Path(), file.target);
  const auto size = static_cast<std::int64_t>(file.from.size);
  operation.FileBegins(size);
  operation.FileGoesOn(size, size);
  const CopyResult result = Arrived(operation, {file.source, file.from, file.target, file.copy});
  operation.FileEnds(size, true);
  return result;
}

CopyResult CopyAgain(Operation& operation, const SmallFile& file) {
  Entry first = file.copy;
  first.modified = file.from.modified;
  TargetPlace place{.way = TargetPlace::Replace, .old = {}, .checkedMs = {}, .settled = true};
  // One that somebody else has changed is asked about.
  if (StatItself(file.target, place.old) != 0 || !Unchanged(first, place.old))
    return CopyOneFile(operation, file.source, file.target).result;
  return FileCopy(operation, file.source, file.from, file.target, std::move(place)).Run().result;
}
