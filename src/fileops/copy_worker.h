// Copies, moves or links the entries of one folder, one after the other.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "fileops/copy_engine.h"
#include "fileops/entry_notes.h"
#include "foundation/worker_thread.h"
#include "panels/model/file_item.h"

struct CopyJob {
  OperationKind kind = OperationKind::Copy;
  std::vector<FileData> entries = {};  // names as in the list, with folders ("sub\name") in branch views
  std::string sourceFolder = {};
  std::string targetFolder = {};  // empty: each entry stays in its own folder
  std::string mask = "*.*";       // makes the target's name from the source's
  std::string filter = {};        // "only files of this type"
  std::uint32_t flags = 0;        // overwrite:: (operation.h)
  bool copyAccess = false;
  bool askEachName = false;
  bool checkFreeSpace = false;
  std::int64_t totalBytes = 0;  // of all entries; 0: not counted
  // Called on the worker's thread as the very last thing. `background`: the operation had left the
  // foreground.
  std::function<void(bool background)> ended = {};
};

class tCopyMoveThread : public TMiniThread {
 public:
  // The host lives longer than the thread.
  tCopyMoveThread(CopyJob job, OperationHost& host, std::shared_ptr<Progress> progress);

  const CopyJob& Job() const { return job_; }
  const EntryNotes& Notes() const { return notes_; }
  // After the end:
  CopyResult Result() const { return result_; }  // negative: it stopped early
  const std::string& LastTarget() const { return lastTarget_; }

 protected:
  void Execute() override;

 private:
  CopyResult Bring(const FileData& entry);
  bool TargetOf(const FileData& entry, const std::string& source, std::string& target);

  const CopyJob job_;
  Operation operation_;
  EntryNotes notes_;
  CopyResult result_ = kDone;
  std::string lastTarget_;
};
