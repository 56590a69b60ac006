#include "archives/pack/transaction.h"

#include "fileops/copy/file_questions.h"
#include "fileops/guards/folder_mirrors.h"
#include "foundation/files/drives.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/program_variables.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/files/changing.h"
#include "platform/files/links.h"
#include "platform/files/locks.h"
#include "platform/files/new_file.h"
#include "platform/files/replacing.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace archives {
namespace {

constexpr std::uint64_t kSmallVolume = 3'000'000;

bool IsTooTight(std::string_view folder) {
  Volume volume;
  return VolumeOf(folder, volume) == 0 && volume.kind == VolumeKind::Removable &&
         (volume.total < kSmallVolume || MainSettings().GetInt("Packer", "RemovableInTemp", 0) != 0);
}

std::string FolderForBuilding() {
  const std::string chosen = TypedPath(ExpandPercentVars(MainSettings().Get("Packer", "InternalzipTemp")));
  return !chosen.empty() && IsDirectory(chosen) ? chosen : KnownDir(Known::Temporary);
}

// Gives the right to execute to all who may read the file.
void AllowExecuting(const std::string& path) {
  Entry entry;
  if (Stat(path, entry) == 0) (void)SetMode(path, (entry.mode & 07777) | (entry.mode & 0444) >> 2);
}

IoError WaitForLock(const std::string& name, Progress& progress, FileLock& lock) {
  constexpr int kLookEvery = 50;
  IoError error = lock.Take(name);
  if (error != io::kInUse) return error;
  const std::string text = progress.State().text;
  progress.Text(LoadLangString(text::kWaitingForOtherOperation));
  while (error == io::kInUse)
    error = progress.GoOn() ? lock.Take(name, FileLock::Kind::Exclusive, kLookEvery) : io::kAborted;
  progress.Text(text);
  return error;
}

}  // namespace

// The archive's own number changes with each update, so the lock is named by its folder's. Some volumes
// ignore case.
PackError LockArchive(std::string_view archive, Operation& operation, FileLock& lock) {
  const std::string path = BehindLinks(archive);
  operation.targetFolders.NoteIfNew(FolderOf(path));
  Entry folder;
  File old;
  const IoError unseen = Stat(FolderOf(path), folder);
  if (unseen == io::kNotFound || unseen == io::kNoPath)
    return Refuse(operation.host, TextAbout(text::kTargetFolderNotFound, ShortPath(FolderOf(archive))));
  const bool writable =
      !unseen && CanCreateIn(FolderOf(path)) && (!PathExists(path) || old.Open(path, Access::Write) == 0);
  const std::string name = "archive " + std::to_string(folder.volume) + " " + std::to_string(folder.inode) +
                           " " + FoldCase(NameOf(path));
  const IoError error = writable ? WaitForLock(name, *operation.progress, lock) : io::kDenied;
  if (error == io::kAborted) return pack::kAborted;
  if (error) return Refuse(operation.host, FormatText(text::kCannotWrite, ShortPath(archive)));
  return CheckArchiveFolder(archive, operation);
}

PackError CheckArchiveFolder(std::string_view archive, Operation& operation) {
  if (IsLinkOfAnotherUser(archive))
    return Refuse(operation.host, FormatText(text::kMadeByAnotherUser, ShortPath(archive)));
  return CheckTargetFolder(operation.host, operation.targetFolders, BehindLinks(archive)) ? 0 : pack::kTold;
}

ArchiveTransaction::ArchiveTransaction(std::string_view archive, Operation& operation)
    : operation_(operation), path_(BehindLinks(archive)) {}

PackError ArchiveTransaction::OpenOld() {
  const IoError error = old_.Open(path_, Access::Read);
  if (error == io::kNotFound) return 0;
  return error || old_.Stat(before_.emplace()) ? pack::kCannotReadOld : 0;
}

PackError ArchiveTransaction::CreateNew(bool elsewhere) {
  if (elsewhere || IsTooTight(FolderOf(path_))) {
    elsewhere_ = AddBackslash(FolderForBuilding());
    return new_.Create(elsewhere_, 0600) ? pack::kNoTempFile : 0;
  }
  return new_.Create(FolderOf(path_), before_ ? 0600 : 0666) ? pack::kCannotWrite : 0;
}

PackError ArchiveTransaction::Commit(std::optional<FileTime> time, bool sourcesGo) {
  Entry written;
  if (New().Stat(written)) return pack::kCannotWrite;
  (void)old_.Close();
  if (PackError error = CheckArchiveFolder(path_, operation_)) return error;
  const FileTime stamp = time.value_or(written.modified);
  if (PackError error = elsewhere_.empty() ? PutInPlace(new_, stamp) : CommitFromElsewhere(stamp))
    return error;
  placed_ = PlacedArchive(path_);
  Entry folder;
  if (Stat(FolderOf(path_), folder) != 0) return pack::kCannotWrite;
  const CopyResult flushed = sourcesGo ? operation_.FlushBeforeDelete(folder.volume, path_)
                                       : operation_.FilesWritten(folder.volume, path_, written.size);
  return flushed == kDone ? 0 : pack::kTold;
}

// A FUSE mount and the folder that it shows have locks of their own, so another Zarvane may change the
// archive by its other path all the same. Only this comparison notices that.
bool ArchiveTransaction::OldIsUnchanged() const {
  if (before_ && IsStale(operation_, path_, *before_)) return false;
  Entry now;
  const IoError error = Stat(path_, now);
  return before_ ? error == 0 && Unchanged(*before_, now) : error != 0;
}

PackError ArchiveTransaction::CommitFromElsewhere(FileTime time) {
  const std::uint64_t size = New().Size(), free = GetDiskFree(FolderOf(path_));
  if (size > free + (before_ ? before_->size : 0))
    return Refuse(operation_.host, LoadLangString(text::kNoRoomForNewZip), ShortPath(path_));
  if (size > free) return MakeRoomAndCopy(time);
  // A cancelled verification does not keep the archive from its place.
  Progress unstoppable;
  Progress& progress = operation_.progress->State().cancelled ? unstoppable : *operation_.progress;
  NewFile beside;
  if (PackError error = CopyBeside(New(), beside, progress)) return error;
  return PutInPlace(beside, time);
}

// For a volume that cannot hold both archives. The new one gets a name in the folder for temporary files
// before the old one is deleted, so it is never lost.
PackError ArchiveTransaction::MakeRoomAndCopy(FileTime time) {
  TempFile rescue;
  File contents;
  if (rescue.Create(elsewhere_, "-" + std::string(NameOf(path_))) || New().Flush() || new_.Finish(time) ||
      new_.Replace(rescue.Path()) || contents.Open(rescue.Path(), Access::Read))
    return pack::kNoTempFile;
  if (!OldIsUnchanged()) return pack::kChangedMeanwhile;
  if (Remove(path_) != 0)
    return Refuse(operation_.host, FormatText(text::kCannotDeleteOldZip, ShortPath(path_)), ShortPath(path_));
  const Entry old = *std::exchange(before_, std::nullopt);
  Progress unstoppable;
  NewFile beside;
  if (CopyBeside(contents, beside, unstoppable) || PutInPlace(beside, time) || FlushVolume(path_))
    return TellNotRenamed(rescue.Keep(), io::kDiskFull);
  (void)SetMode(path_, old.mode & 0777);
  (void)SetAttributes(path_, old.attr);
  return 0;
}

PackError ArchiveTransaction::CopyBeside(File& from, NewFile& beside, Progress& progress) {
  if (beside.Create(FolderOf(path_), before_ ? 0600 : 0666)) return pack::kCannotWrite;
  progress.Names(elsewhere_, path_);
  PackMeter meter(progress);
  meter.Restart(from.Size());
  FileOutput output(beside.Contents(), meter);
  if (PackError error = output.Copy(from, 0, from.Size())) return error;
  return output.Finish();
}

PackError ArchiveTransaction::PutInPlace(NewFile& fresh, FileTime time) {
  if (before_) TakeOverProperties(path_, *before_, fresh);
  if (executable_) AllowExecuting(fresh.Path());
  if ((before_ && FlushForReplacing(fresh)) || fresh.Finish(time)) return pack::kCannotWrite;
  if (!OldIsUnchanged()) return pack::kChangedMeanwhile;
  if (!before_) return fresh.GiveName(path_) ? pack::kCannotWrite : 0;
  if (fresh.Replace(path_) == 0) return 0;
  return Refuse(operation_.host, FormatText(text::kCannotDeleteOldZip, ShortPath(path_)), ShortPath(path_));
}

PackError ArchiveTransaction::TellNotRenamed(std::string_view path, IoError error) {
  return Refuse(operation_.host,
                FormatText(text::kCannotRenameNewZip, DisplayName(path)) + " Error " + std::to_string(error),
                ShortPath(path));
}

}  // namespace archives
