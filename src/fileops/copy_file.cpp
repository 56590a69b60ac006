#include "fileops/copy_file.h"

#include <algorithm>
#include <functional>
#include <memory>

#include "fileops/delete_engine.h"
#include "fileops/file_questions.h"
#include "fileops/file_texts.h"
#include "foundation/files/drives.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "platform/clock.h"

namespace {

constexpr std::uint64_t kSmallestPiece = 128 << 10, kLargestPiece = 64 << 20;
constexpr std::uint64_t kSmallFile = 1 << 20;
constexpr int kPieceMs = 100, kTries = 3;
constexpr std::uint32_t kRights = 0777, kOwnerMayWrite = 0600;

std::uint32_t ModeOf(const Entry& entry, const CopyStyle& style) {
  return (entry.mode & kRights) | (style.dropReadOnly && (entry.attr & attr::kReadOnly) ? 0200 : 0);
}

// While it is written, the copy is never more open than its source; its owner may write to it in any case.
std::uint32_t FirstMode(const Entry& entry, const CopyStyle& style) {
  const std::uint32_t mode = style.access ? 0 : ModeOf(entry, style);
  return mode | kOwnerMayWrite;
}

// Rights and attributes of a complete copy that has no name yet. What the volume or the user's rights do not
// allow is left out.
void TakeAlong(std::string_view source, const File& from, const Entry& entry, const CopyStyle& style,
               NewFile& copy) {
  if (style.userAttributes && from.HasUserAttributes()) (void)CopyUserAttributes(source, copy.Path());
  const std::uint8_t attributes = entry.OwnAttributes();
  if (attributes & (attr::kHidden | attr::kSystem))
    (void)SetAttributes(copy.Path(), (attributes | attr::kArchive) & ~attr::kReadOnly);
  Entry now;
  if (style.access) {
    (void)CopyAccess(source, copy.Path());
    if (ModeOf(entry, style) != (entry.mode & kRights)) (void)SetMode(copy.Path(), entry.mode | 0200);
  } else if (const std::uint32_t mode = ModeOf(entry, style);
             (mode & kOwnerMayWrite) != kOwnerMayWrite && copy.Contents().Look(now) == 0) {
    (void)SetMode(copy.Path(), now.mode & (mode | ~kOwnerMayWrite) & kRights);
  }
}

class FileCopy {
 public:
  FileCopy(Operation& operation, std::string_view source, std::string_view target)
      : operation_(operation), source_(source), target_(target) {}
  // What a link names, with everything about the target already asked.
  FileCopy(Operation& operation, std::string_view link, std::string_view target, TargetPlace place)
      : operation_(operation),
        source_(link),
        target_(target),
        isLink_(true),
        place_(std::move(place)),
        settled_(true) {}
  EntryResult Run();

 private:
  bool IsMove() const { return operation_.kind == OperationKind::Move; }
  CopyResult Copy();
  Ending OpenSource();
  Ending CheckSpace();
  Ending Write();  // one attempt; nothing: once more, perhaps under another name
  Ending WriteNew();
  Ending Append();
  Ending Drop();
  using Undo = std::function<void()>;
  Ending CopyContents(File& to, bool writeOut, const Undo& undo);
  Ending ContentsFailed(IoError error, const Undo& undo);
  bool SourceChanged();
  Ending AgainAfterChange();
  Ending PutInPlace(NewFile& copy);
  CopyResult Done(std::uint64_t volume);

  Operation& operation_;
  const std::string source_;
  std::string target_;
  const bool isLink_ = false;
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
      if (Ending ending = SettleTarget(operation_, source_, entry_, target_, place_, true)) return *ending;
      if (place_.way == TargetPlace::Same) return kDone;
      settled_ = true;
    }
    if (Ending ending = CheckSpace()) return *ending;
    if (Ending ending = Write()) return *ending;
  }
}

Ending FileCopy::OpenSource() {
  for (;;) {
    error_ = from_.Open(source_, Access::Read);
    if (!error_) error_ = from_.Look(entry_);
    if (!error_) return std::nullopt;
    if (Ending ending = AskUnreadable(operation_, source_)) return ending;
    if (!operation_.GoOn()) return kAborted;
  }
}

// Asked only when the sum of all files did not fit.
Ending FileCopy::CheckSpace() {
  if (!operation_.checkFreeSpace || spaceAsked_) return std::nullopt;
  const std::string_view folder = FolderOf(target_);
  const std::uint64_t free = GetDiskFree(folder);
  if (free >= entry_.size) return std::nullopt;
  spaceAsked_ = true;
  switch (AskUser(operation_.host, LoadLangString(file_text::kNotEnoughSpace),
                  LoadLangString(buttons::YesNoSkip::kText))) {
    case buttons::YesNoSkip::kYes:
      break;
    case buttons::YesNoSkip::kSkip:
      return kSkipped;
    default:
      return kCancelled;
  }
  const Entry& old = place_.old;
  const std::uint64_t room = old.names == 1 ? free + old.allocated : free;
  if (place_.way != TargetPlace::Replace || old.link || room < entry_.size) return std::nullopt;
  // It fits only in the place of the old one, and the user wants it so.
  if (SameFile(source_, target_)) return TellOntoItself(operation_);
  if ((error_ = Remove(target_, true))) return AskUnwritable(operation_, target_, error_);
  place_.way = TargetPlace::New;
  return std::nullopt;
}

Ending FileCopy::Write() {
  return place_.way == TargetPlace::Append ? Append() : WriteNew();
}

Ending FileCopy::WriteNew() {
  CopyStyle style = StyleOf(operation_, entry_.volume, source_);
  const std::string folder(FolderOf(target_));
  NewFile copy;
  if ((error_ = copy.Create(folder, FirstMode(entry_, style)))) {
    const std::string before = target_;
    Ending ending = AskUnwritable(operation_, target_, error_);
    settled_ = target_ == before;
    return ending;
  }
  Entry made;
  if ((error_ = copy.Contents().Look(made))) return AskUnwritable(operation_, target_, error_);
  const bool removable = operation_.VolumeFacts(made.volume, folder).kind == VolumeKind::Removable;
  const Undo undo = [&] { copy.Discard(); };
  if (Ending ending = CopyContents(copy.Contents(), removable, undo)) return ending;
  if (SourceChanged()) {
    undo();
    return AgainAfterChange();
  }

  if (place_.way == TargetPlace::Replace && !place_.old.link && !style.access)
    (void)CopyOwner(target_, copy.Path());
  TakeAlong(source_, from_, entry_, style, copy);
  if ((error_ = copy.Finish(entry_.modified))) return ContentsFailed(error_, undo);
  if (Ending ending = PutInPlace(copy)) return ending;
  if (!settled_) return std::nullopt;
  operation_.NoteWritten({made.volume, made.inode}, target_);
  return Done(made.volume);
}

// A source that somebody writes to while it is moved is copied again: it must not be deleted with contents
// that its copy lacks.
bool FileCopy::SourceChanged() {
  Entry now;
  return IsMove() &&
         (from_.Look(now) != 0 || !Unchanged(entry_, now) || (now.size > 0 && now.size != copied_));
}

Ending FileCopy::AgainAfterChange() {
  if (++tries_ < kTries) return std::nullopt;
  tries_ = 0;
  error_ = io::kInUse;
  return AskUnreadable(operation_, source_);
}

// The name is given only now. Whatever has appeared under it meanwhile is asked about, never replaced.
Ending FileCopy::PutInPlace(NewFile& copy) {
  for (;;) {
    error_ = place_.way == TargetPlace::Replace ? copy.Replace(target_) : copy.GiveName(target_);
    if (!error_) return std::nullopt;
    const std::string before = target_;
    Ending ending;
    if (error_ == io::kFileExists || error_ == io::kAlreadyExists)
      ending = SettleTarget(operation_, source_, entry_, target_, place_, false);
    else if ((ending = AskUnwritable(operation_, target_, error_)); !ending && target_ != before)
      ending = SettleTarget(operation_, source_, entry_, target_, place_, false);
    if (ending) return ending;
    if (place_.way == TargetPlace::Same) return kDone;
    if (FolderOf(target_) != FolderOf(before)) {
      // Perhaps on another volume: written anew, with all questions already answered by a free name.
      settled_ = false;
      return std::nullopt;
    }
  }
}

Ending FileCopy::Append() {
  File to;
  if ((error_ = to.Open(target_, Access::Both))) {
    const std::string before = target_;
    Ending ending = AskUnwritable(operation_, target_, error_);
    settled_ = target_ == before;
    return ending;
  }
  const std::uint64_t oldSize = to.Size();
  const Undo undo = [&] { (void)to.SetSize(oldSize); };
  if ((error_ = to.Seek(oldSize))) return ContentsFailed(error_, undo);
  if (Ending ending = CopyContents(to, false, undo)) return ending;
  if (SourceChanged()) {
    undo();
    return AgainAfterChange();
  }
  if ((error_ = to.Flush())) return ContentsFailed(error_, undo);
  Entry made;
  (void)to.Look(made);
  if ((error_ = to.Close())) {
    if (to.Open(target_, Access::Both) == 0) undo();
    return ContentsFailed(error_, [] {});
  }
  (void)SetTime(target_, entry_.modified);
  operation_.NoteWritten({made.volume, made.inode}, target_);
  return Done(made.volume);
}

Ending FileCopy::Drop() {
  File nowhere;
  if ((error_ = nowhere.Open(target_, Access::Write))) return AskUnwritable(operation_, target_, error_);
  if (Ending ending = CopyContents(nowhere, false, [] {})) return ending;
  return kDone;
}

// What was written is undone before the user hears of an end: nobody knows when he will answer.
Ending FileCopy::CopyContents(File& to, bool writeOut, const Undo& undo) {
  const auto size = static_cast<std::int64_t>(entry_.size);
  // Keeps the file in one piece. What does not fit shows when it is written: a copy may share its blocks.
  if (entry_.size >= kSmallFile && entry_.allocated >= entry_.size && to.Position() == 0)
    (void)to.Reserve(entry_.size);
  const auto settings = CurrentSettings();
  const std::uint64_t least = std::max<std::uint64_t>(
      kSmallestPiece, std::min(settings->copyBlockBytes, settings->copyBlockBytesOther));
  std::uint64_t piece = least;
  copied_ = 0;
  operation_.FileBegins(size);
  for (;;) {
    if (!operation_.progress->GoOn()) {
      undo();
      (void)operation_.GoOn();  // shows "User abort!"
      return kAborted;
    }
    if (operation_.speed.limit > 0)
      piece = std::clamp<std::uint64_t>(operation_.speed.limit / 10, 1024, 1 << 20);
    const std::int64_t begun = NowMs();
    std::uint64_t now = 0;
    error_ = CopyRange(from_, to, piece, now);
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
  TellUser(operation_.host, error == io::kDiskFull ? LoadLangString(file_text::kDiskFull)
                                                   : FormatText(file_text::kCannotWrite, ShortPath(target_)));
  return kAborted;
}

CopyResult FileCopy::Done(std::uint64_t volume) {
  const CopyResult written =
      operation_.FilesWritten(volume, FolderOf(target_), static_cast<std::int64_t>(copied_), IsMove());
  if (written != kDone || !IsMove()) {
    operation_.comments.Copied(source_, target_);
    return written;
  }
  (void)from_.Close();
  const CopyResult result = DeleteCopied(operation_, source_, entry_, isLink_);
  if (result == kDone)
    operation_.comments.Moved(source_, target_);
  else
    operation_.comments.Copied(source_, target_);
  return result;
}

IoError MakeLink(std::string_view source, const std::string& target, const TargetPlace& place) {
  if (place.way == TargetPlace::New) return CopyLink(source, target);
  const std::string beside = HiddenNameBeside(target);
  IoError error = CopyLink(source, beside);
  if (!error && (error = Replace(beside, target, true))) (void)Remove(beside);
  return error;
}

EntryResult CopyOneLink(Operation& operation, std::string_view source, const Entry& entry,
                        std::string target) {
  TargetPlace place;
  IoError error = 0;
  for (;;) {
    operation.progress->Names(source, target);
    if (!operation.GoOn()) return {kAborted, error, target};
    if (Ending ending = SettleTarget(operation, source, entry, target, place, false))
      return {*ending, error, target};
    if (place.way == TargetPlace::Same) return {kDone, 0, target};
    error = MakeLink(source, target, place);
    if (!error) break;
    if (error == io::kFileExists) continue;
    // A volume without links takes the contents; a folder's could be without end.
    if (error == io::kNotSupported && !entry.IsFolder())
      return FileCopy(operation, source, target, place).Run();
    if (Ending ending = AskUnwritable(operation, target, error)) return {*ending, error, target};
  }
  if (operation.kind != OperationKind::Move) {
    operation.comments.Copied(source, target);
    return {kDone, 0, target};
  }
  const CopyResult result = DeleteOneFile(operation, source, false, true);
  if (result == kDone) operation.comments.Moved(source, target);
  return {result, 0, target};
}

}  // namespace

EntryResult CopyOneFile(Operation& operation, std::string_view source, std::string_view target) {
  Entry entry;
  const bool found = Stat(source, entry) == 0 && !IsNullTarget(target);
  if (found && entry.link) return CopyOneLink(operation, source, entry, std::string(target));
  if (found && entry.IsPlainFile() && entry.size <= kSmallFile && MayCopySmallFiles(operation) &&
      operation.GoOn()) {
    SmallFile file{.source = std::string(source),
                   .target = std::string(target),
                   .mayExist = true,
                   .sourceGoes = operation.kind == OperationKind::Move};
    CopySmallFile(file, StyleOf(operation, entry.volume, source));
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

void CopySmallFile(SmallFile& file, const CopyStyle& style) {
  // Left uninitialised, so only the pages that are used take memory.
  thread_local const std::unique_ptr<char[]> buffer(new char[kSmallFile + 1]);
  Entry there, made;
  if (file.mayExist && Stat(file.target, there) == 0) return;
  File from;
  if (from.OpenListed(file.source, file.from) != 0) return;
  const Entry& entry = file.from;
  const bool hasHoles = entry.size >= 65536 && entry.allocated < entry.size;
  std::size_t count = 0;
  // Files made by the system on the fly say 0 and have contents.
  const std::size_t wanted = entry.size > 0 ? entry.size : kSmallFile + 1;
  if (entry.size > kSmallFile || hasHoles || from.ReadAt(0, buffer.get(), wanted, count) != 0) return;
  if (count > kSmallFile) return;
  if (file.sourceGoes && (from.Look(there) != 0 || !Unchanged(entry, there) || count != entry.size)) return;

  NewFile copy;
  if (copy.Create(FolderOf(file.target), FirstMode(entry, style)) != 0) return;
  if (copy.Contents().Write(buffer.get(), count) != 0 || copy.Contents().Look(made) != 0) return;
  TakeAlong(file.source, from, entry, style, copy);
  if (copy.Finish(entry.modified) != 0 || copy.GiveName(file.target) != 0) return;
  file.volume = made.volume;
  file.inode = made.inode;
  file.done = true;
}

bool MayCopySmallFiles(const Operation& operation) {
  return !operation.checkFreeSpace && operation.speed.limit == 0;
}

CopyResult TakeOverCopy(Operation& operation, const SmallFile& file, bool writtenOut) {
  const bool isMove = operation.kind == OperationKind::Move;
  const auto size = static_cast<std::int64_t>(file.from.size);
  operation.FileBegins(size);
  operation.FileGoesOn(size, size);
  operation.NoteWritten({file.volume, file.inode}, file.target);
  CopyResult result = operation.FilesWritten(file.volume, FolderOf(file.target), size, isMove && !writtenOut);
  if (result == kDone && isMove) result = DeleteCopied(operation, file.source, file.from);
  if (isMove && result == kDone)
    operation.comments.Moved(file.source, file.target);
  else
    operation.comments.Copied(file.source, file.target);
  operation.FileEnds(size, true);
  return result;
}

CopyResult DeleteCopied(Operation& operation, std::string_view source, const Entry& copied, bool isLink) {
  Entry now;
  const bool found = Stat(source, now) == 0;
  if (!operation.VolumeFacts(copied.volume, source).keepsTimesAndRights) now.inode = copied.inode;
  if (found && (now.link != isLink || !Unchanged(copied, now))) return kSkipped;
  return DeleteOneFile(operation, source, false, true);
}
