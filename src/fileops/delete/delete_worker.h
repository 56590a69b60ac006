// The worker that deletes entries of one folder, one after the other.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "fileops/delete/delete_engine.h"
#include "fileops/job/entry_worker.h"

struct DeleteJob {
  std::vector<FileData> entries = {};
  std::string folder = {};
  SeenFolders seen = {};    // the folders of the entries, from before the user was asked
  std::uint32_t flags = 0;  // overwrite::kDeleteReadOnly and kDeleteHidden: delete those without asking
  DeleteRules rules = {};   // into the trash goes only what lies on a volume with a trash
  // Called last, on the worker's thread. `background`: the user has sent the operation to the background.
  std::function<void(bool background)> ended = {};
};

class tDeleteThread : public EntryWorker {
 public:
  tDeleteThread(DeleteJob job, OperationHost& host, std::shared_ptr<Progress> progress);

 protected:
  void Execute() override;
  CopyResult Take(const FileData& entry, const HeldPath& path) override;

 private:
  bool WasExchanged(const HeldPath& path) const;

  const DeleteJob job_;
  DeleteRules rules_;
  const FileTime begun_ = FileTimeNow();
  bool deletesExchanged_ = false;
};
