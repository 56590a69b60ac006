#include "fileops/job/entry_worker.h"

#include "foundation/text/path_text.h"
#include "foundation/work/event_sound.h"

JobWorker::JobWorker(std::size_t entries, OperationHost& host, std::shared_ptr<Progress> progress)
    : operation_(host, std::move(progress)), notes_(entries) {}

void JobWorker::Work(std::string_view action, const std::function<CopyResult()>& job,
                     const std::function<void(bool background)>& ended) {
  MarkOperationStart();
  std::exception_ptr fault;
  try {
    RunningOperation running(operation_.progress);
    operation_.progress->Action(action);
    result_ = job();
    operation_.Finish();
  } catch (...) {
    fault = std::current_exception();
    result_ = kStopped;
  }
  const bool background = operation_.progress->Finish();
  if (ended) ended(background);
  if (fault) std::rethrow_exception(fault);
}

void EntryWorker::WorkThrough(std::string_view folder, const std::vector<FileData>& entries,
                              SeenFolders folders, std::string_view action,
                              const std::function<void(bool background)>& ended) {
  const auto takeAll = [&] {
    operation_.moved.spansEntries = true;
    folders.NoteAround(folder, entries);
    for (std::size_t i = 0; i < entries.size() && !Stops(result_); ++i) {
      notes_.Set(i, EntryStates::Running);
      const FileData& entry = entries[i];
      const HeldPath path =
          entry.IsParent() ? HeldPath() : folders.HoldEntryOfJob(AddBackslash(folder) + entry.Name);
      operation_.comments.Pin(path);
      NoteEnd(i, entry.IsParent() ? kSkipped : Take(entry, path));
    }
    return operation_.moved.FlushAndDelete(result_);
  };
  Work(action, takeAll, ended);
}

// A moved entry is done only when its source has gone, which may be some entries later.
void EntryWorker::NoteEnd(std::size_t entry, CopyResult result) {
  if (Stops(result)) result_ = operation_.moved.FlushAndDelete(result);
  const CopyResult noted = operation_.moved.AfterDeletes([=, this] {
    const bool stays = std::exchange(staying_, operation_.moved.Staying()) != operation_.moved.Staying();
    notes_.Set(entry, result == kDone && !stays ? EntryStates::Done : EntryStates::Skipped);
    return kDone;
  });
  if (Stops(noted)) result_ = noted;
}
