// Deletes entries of one folder, one after the other.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "fileops/delete_engine.h"
#include "fileops/entry_notes.h"
#include "foundation/worker_thread.h"
#include "panels/model/file_item.h"

struct DeleteJob {
  std::vector<FileData> entries = {};
  std::string folder = {};
  std::uint32_t flags = 0;  // overwrite::kDeleteReadOnly and kDeleteHidden: delete those without asking
  DeleteRules rules = {};
  // Called on the worker's thread as the very last thing. `background`: the operation had left the
  // foreground.
  std::function<void(bool background)> ended = {};
};

class tDeleteThread : public TMiniThread {
 public:
  // The host lives longer than the thread.
  tDeleteThread(DeleteJob job, OperationHost& host, std::shared_ptr<Progress> progress);

  const DeleteJob& Job() const { return job_; }
  const EntryNotes& Notes() const { return notes_; }
  CopyResult Result() const { return result_; }  // after the end; negative: it stopped early

 protected:
  void Execute() override;

 private:
  CopyResult Delete(const FileData& entry);

  const DeleteJob job_;
  Operation operation_;
  DeleteRules rules_;
  EntryNotes notes_;
  CopyResult result_ = kDone;
};
