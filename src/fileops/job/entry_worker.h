// Workers for a job on entries of a panel: threads that note which entries are finished, for the panel to
// follow.
#pragma once

#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "fileops/job/entry_states.h"
#include "fileops/job/operation.h"
#include "foundation/work/worker_thread.h"
#include "panels/model/file_item.h"

class JobWorker : public TMiniThread {
 public:
  const EntryStates& Notes() const { return notes_; }
  CopyResult Result() const { return result_; }  // after the end

 protected:
  // The host lives longer than the thread.
  JobWorker(std::size_t entries, OperationHost& host, std::shared_ptr<Progress> progress);

  // The body of Execute. `ended` is called last, also when an exception has ended the job.
  void Work(std::string_view action, const std::function<CopyResult()>& job,
            const std::function<void(bool background)>& ended);

  Operation operation_;
  EntryStates notes_;
  CopyResult result_ = kDone;
};

// Goes through the entries of one folder, one after the other, and calls `Take` of the derived class for
// each.
class EntryWorker : public JobWorker {
 protected:
  using JobWorker::JobWorker;

  void WorkThrough(std::string_view folder, const std::vector<FileData>& entries, SeenFolders folders,
                   std::string_view action, const std::function<void(bool background)>& ended);
  virtual CopyResult Take(const FileData& entry, const HeldPath& path) = 0;  // never ".."

 private:
  void NoteEnd(std::size_t entry, CopyResult result);

  std::size_t staying_ = 0;  // how many sources of the move had stayed when the last entry was noted
};
