// One running job that changes files, and what its parts share: who answers its questions, what was answered
// "for all", how far it is. Commands, drops, the queue and renames each make one and hand it through. Nothing
// of it is program-wide, so two operations never disturb each other.
//
//   Operation operation(host, progress);  operation.kind = OperationKind::Move;
//   BringEntry(operation, source, target);  ...  // in a move it deletes the source, too
//   operation.Finish();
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
#include "fileops/guards/folder_mirrors.h"
#include "fileops/guards/moved_sources.h"
#include "fileops/guards/seen_folders.h"
#include "fileops/guards/written_files.h"
#include "fileops/job/copy_result.h"
#include "fileops/travelling_comments.h"
#include "foundation/work/operation_host.h"
#include "foundation/work/progress.h"
#include "platform/drives/volumes.h"
#include "platform/files/locks.h"

// Bits of Operation::flags, stored as decimals in background lists. GetOverwriteFlags (overwrite.h) gives
// those that the user's settings turn on.
namespace overwrite {
constexpr std::uint32_t kDeleteReadOnly = 1;    // delete read-only files without asking
constexpr std::uint32_t kDeleteHidden = 2;      // the same for hidden and system files
constexpr std::uint32_t kAll = 4;               // "Overwrite all"
constexpr std::uint32_t kSkipExisting = 8;      // "Skip all" at the same question
constexpr std::uint32_t kOlder = 16;            // replace only files that are older than their sources
constexpr std::uint32_t kReadOnly = 32;         // replace read-only files without asking
constexpr std::uint32_t kHidden = 64;           // the same for hidden and system files
constexpr std::uint32_t kSkipUnreadable = 128;  // skip what cannot be read without asking
constexpr std::uint32_t kRenameCopy = 256;      // the copy gets a free name
constexpr std::uint32_t kRenameTarget = 512;    // the old target gets a free name
}  // namespace overwrite

struct Operation {
  Operation(OperationHost& host, std::shared_ptr<Progress> progress)
      : host(host), progress(std::move(progress)) {}

  OperationHost& host;
  const std::shared_ptr<Progress> progress;

  OperationKind kind = OperationKind::Copy;
  std::uint32_t flags = 0;  // overwrite::, changed by answers that count "for all"
  // "Skip all" was answered where ...
  bool skipUndeletable = false;  // something could not be deleted or moved away
  bool skipFolderLinks = false;  // the target's volume cannot hold a link to a folder
  bool skipBadNames = false;     // the target's volume cannot hold a name
  bool skipUnwritable = false;   // something could not be written at the target

  bool deletesForGood = false;  // "All" was answered: without a trash, delete for good
  bool copyAccess = false;      // copies take owner, rights and access list along; moves always do
  bool checkFreeSpace = false;  // before each file: the sum of all did not fit
  EntryFilter filter;
  CopySpeed speed;
  std::int64_t doneBytes = 0;  // of the files that are done or skipped
  TravellingComments comments;
  WrittenFiles written;       // "Overwrite all" spares them
  MovedSources moved{*this};  // copied, and to be deleted once the copies are flushed
  FolderMirrors mirrors{kind};
  SeenFolders targetFolders;  // tell when one was swapped for another, as while the user was asked
  NameLock lock;              // held from the last look at a file until it is replaced or deleted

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
  // Call it after files were written. It flushes removable volumes now and then, else the bar would be full
  // while minutes of writing are left. kStopped: the volume has failed, and the user knows.
  [[nodiscard]] CopyResult FilesWritten(std::uint64_t volume, std::string_view path, std::int64_t bytes);
  // Flushes any volume at once. Unless it gives kDone, the sources of what was written there must stay.
  [[nodiscard]] CopyResult FlushBeforeDelete(std::uint64_t volume, std::string_view path);
  // Call it at the end, also after a stop. It flushes removable volumes, and saves the comments that
  // travelled and the changes for the caches of folder trees.
  void Finish();

 private:
  struct NotFlushed {
    std::string path;  // on the volume
    std::int64_t bytes = 0;
  };
  CopyResult Flush(const std::string& path);
  std::map<std::uint64_t, Volume> volumes_;
  std::map<std::uint64_t, NotFlushed> unflushed_;  // by volume
  bool abortTold_ = false;
};

// Beeps and asks. question_buttons.h names the buttons and their answers.
int AskUser(OperationHost& host, std::string text, std::string buttons, BeepKind beep = BeepKind::Question);
