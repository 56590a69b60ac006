// The worker that copies, moves or links the entries of one folder, one after the other.
//
//   auto worker = std::make_shared<tCopyMoveThread>(CopyJob{...}, host, progress);  worker->Resume();
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "fileops/copy/copy_engine.h"
#include "fileops/job/entry_worker.h"

struct CopyJob {
  OperationKind kind = OperationKind::Copy;
  std::vector<FileData> entries = {};  // names as in the list, with folders ("sub\name") in branch views
  std::string sourceFolder = {};
  SeenFolders seen = {};                  // of entries and target, as they were before the user was asked
  std::string targetFolder = {};          // empty: each entry stays in its own folder
  std::vector<std::string> targets = {};  // the full path for each entry, in place of folder and mask
  std::string mask = "*.*";               // makes the target's name from the source's
  std::string filter = {};                // "only files of this type"
  std::uint32_t flags = 0;                // overwrite:: (operation.h)
  bool copyAccess = false;
  bool askEachName = false;
  bool checkFreeSpace = false;
  std::int64_t totalBytes = 0;  // of all entries; 0: not counted
  // Called before each entry. A text that it returns is shown to the user, and the entry is skipped.
  std::function<std::string(const FileData&)> objection = {};
  // Called last, on the worker's thread. `background`: the user has sent the operation to the background.
  std::function<void(bool background)> ended = {};
};

class tCopyMoveThread : public EntryWorker {
 public:
  tCopyMoveThread(CopyJob job, OperationHost& host, std::shared_ptr<Progress> progress);

  const CopyJob& Job() const { return job_; }
  const std::string& LastTarget() const { return lastTarget_; }  // after the end

 protected:
  void Execute() override;
  CopyResult Take(const FileData& entry, const HeldPath& path) override;

 private:
  bool TargetOf(const FileData& entry, const std::string& source, std::string& target);

  const CopyJob job_;
  std::string lastTarget_;
};
