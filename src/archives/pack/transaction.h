// A change of an archive happens whole or not at all: lock, write a new file without a name, and let it take
// the old one's place in one step. Whatever ends the work before that leaves the old archive as it was.
//
//   FileLock lock;
//   LockArchive(path, operation, lock);
//   ArchiveTransaction change(path, operation);
//   change.OpenOld(), change.CreateNew();  // read from Old(), write to New()
//   change.Commit(time, sourcesGo);        // without it everything stays as it was
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "archives/pack/pack_error.h"
#include "archives/pack/pack_output.h"
#include "archives/pack/sources.h"
#include "fileops/job/operation.h"
#include "platform/files/locks.h"
#include "platform/files/new_file.h"

namespace archives {

// Keeps other operations and instances from changing this archive. Waits while one does. Tells the user when
// the archive or its folder cannot be written, and refuses as CheckArchiveFolder does.
[[nodiscard]] PackError LockArchive(std::string_view archive, Operation& operation, FileLock& lock);

// Refuses when the path leads to another folder than when the archive was locked, and a link that another
// user has made, wherever it leads. To be called after the questions, before the archive is replaced.
[[nodiscard]] PackError CheckArchiveFolder(std::string_view archive, Operation& operation);

// Under the lock.
class ArchiveTransaction {
 public:
  ArchiveTransaction(std::string_view archive, Operation& operation);

  [[nodiscard]] PackError OpenOld();  // when there is one
  File* Old() { return old_.IsOpen() ? &old_ : nullptr; }
  const std::optional<Entry>& Before() const { return before_; }  // the old archive, while it is there

  // Beside the archive; for small removable volumes, and when `elsewhere`, in the folder for temporary files.
  [[nodiscard]] PackError CreateNew(bool elsewhere = false);
  File& New() { return new_.Contents(); }
  std::string NewPath() const { return new_.Path(); }
  void MakeExecutable() { executable_ = true; }

  // Gives the new archive its name. `sourcesGo`: also flushes it, as the files in it are deleted next.
  [[nodiscard]] PackError Commit(std::optional<FileTime> time, bool sourcesGo);
  const PlacedArchive& Placed() const { return placed_; }

 private:
  bool OldIsUnchanged() const;
  PackError CommitFromElsewhere(FileTime time);
  PackError MakeRoomAndCopy(FileTime time);
  PackError CopyBeside(File& from, NewFile& beside, Progress& progress);
  PackError PutInPlace(NewFile& fresh, FileTime time);
  PackError TellNotRenamed(std::string_view path, IoError error);

  Operation& operation_;
  const std::string path_;  // behind links
  File old_;
  std::optional<Entry> before_;
  NewFile new_;
  std::string elsewhere_;  // the folder of the new file, unless that is the archive's
  bool executable_ = false;
  PlacedArchive placed_;
};

}  // namespace archives
