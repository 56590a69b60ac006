// One running job that changes files, and what its parts share: who answers its questions, what was answered
// "for all", how far it is. Commands, drops, the queue and renames each make one and hand it through. Nothing
// of it is program-wide, so two operations never disturb each other.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "commands/operation_kind.h"
#include "fileops/copy/copy_speed.h"
#include "fileops/entry_filter.h"
#include "fileops/guards/folder_views.h"
#include "fileops/guards/known_folders.h"
#include "fileops/guards/moved_sources.h"
#include "fileops/guards/written_files.h"
#include "fileops/travelling_comments.h"
#include "foundation/work/operation_host.h"
#include "foundation/work/progress.h"
#include "platform/drives/volumes.h"

// How the work on one entry ended.
enum CopyResult : int {
  kDone,
  kSkipped,  // by an answer or a filter; the entry stays where it was, the operation goes on
  kStopped,  // with the whole operation, by the user or after an error that he was told
};
inline bool Stops(CopyResult result) {
  return result == kStopped;
}

// Bits of Operation::flags, stored as decimals in background lists. GetOverwriteFlags (overwrite.h) gives
// those that the user's settings turn on.
namespace overwrite {
constexpr std::uint32_t kDeleteReadOnly = 1;  // delete read-only files without asking
constexpr std::uint32_t kDeleteHidden = 2;    // the same for hidden and system files
constexpr std::uint32_t kAll = 4;
constexpr std::uint32_t kSkipExisting = 8;
constexpr std::uint32_t kOlder = 16;
constexpr std::uint32_t kReadOnly = 32;
constexpr std::uint32_t kHidden = 64;
constexpr std::uint32_t kSkipUnreadable = 128;
constexpr std::uint32_t kRenameCopy = 256;    // the copy gets a free name
constexpr std::uint32_t kRenameTarget = 512;  // the old target gets a free name
}  // namespace overwrite

struct Operation {
  Operation(OperationHost& host, std::shared_ptr<Progress> progress)
      : host(host), progress(std::move(progress)) {}

  OperationHost& host;
  const std::shared_ptr<Progress> progress;

  OperationKind kind = OperationKind::Copy;
  std::uint32_t flags = 0;       // overwrite::, changed by answers that count "for all"
  bool skipUndeletable = false;  // the same for what cannot be deleted or moved away
  bool skipFolderLinks = false;  // for a volume that holds none
  bool deletesForGood = false;   // what no trash takes
  bool copyAccess = false;       // copies take owner, rights and access list along; moves always do
  bool checkFreeSpace = false;   // before each file: the sum of all did not fit
  EntryFilter filter;
  CopySpeed speed;
  std::int64_t doneBytes = 0;  // of the files that are done or skipped
  TravellingComments comments;
  WrittenFiles written;
  MovedSources moved{*this};
  FolderViews views{kind};
  KnownFolders targetFolders;
  NameLock lock;  // held from the last look at a file until it is replaced or deleted

  // Waits while paused. False once the user has stopped the operation, which is told him once.
  bool GoOn();
  // Shows and counts what is done of the current file.
  void FileBegins(std::int64_t size);
  void FileGoesOn(std::int64_t size, std::int64_t done);
  void FileEnds(std::int64_t size, bool copied);
  // The volume with that number, which holds `path`; asked once for the operation.
  const Volume& VolumeFacts(std::uint64_t id, std::string_view path);
  void NoteWritten(const FileId& file, std::string_view target) { written.Add(file, target); }
  bool HasWritten(const FileId& file, std::string_view target) const { return written.Has(file, target); }
  // After files were written: removable volumes are brought up to date now and then, else the bar would be
  // full while minutes of writing are left. With `sourceGoes` every volume is, at once. When that fails the
  // user is told, and nothing more may be deleted.
  [[nodiscard]] CopyResult FilesWritten(std::uint64_t volume, std::string_view path, std::int64_t bytes,
                                        bool sourceGoes = false);
  // At the end, whatever the end was: writes out removable volumes, the comments that travelled, and the
  // changes for the caches of folder trees.
  void Finish();

 private:
  struct Unwritten {
    std::string path;
    std::int64_t bytes = 0;
  };
  CopyResult WriteOut(const Unwritten& unwritten);
  std::map<std::uint64_t, Volume> volumes_;
  std::map<std::uint64_t, Unwritten> unwritten_;  // by volume
  bool abortTold_ = false;
};

// Beeps and asks. file_texts.h names the buttons and their answers.
int AskUser(OperationHost& host, std::string text, std::string buttons, BeepKind beep = BeepKind::Question);
void TellUser(OperationHost& host, std::string text);
