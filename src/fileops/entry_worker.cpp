#include "fileops/entry_worker.h"

#include "foundation/work/event_sound.h"

EntryWorker::EntryWorker(std::size_t entries, OperationHost& host, std::shared_ptr<Progress> progress)
    : operation_(host, std::move(progress)), notes_(entries) {}

void EntryWorker::WorkThrough(const std::vector<FileData>& entries, std::string_view action,
                              const std::function<void(bool background)>& ended) {
  MarkOperationStart();
  {
    RunningOperation running(operation_.progress);
    operation_.progress->Action(action);
    for (std::size_t i = 0; i < entries.size() && !Stops(result_); ++i) {
      notes_.Set(i, EntryStates::Running);
      const CopyResult result = entries[i].IsParent() ? kSkipped : Take(entries[i]);
      notes_.Set(i, result == kDone ? EntryStates::Done : EntryStates::Skipped);
      if (Stops(result)) result_ = result;
    }
    operation_.Finish();
  }
  const bool background = operation_.progress->Finish();
  if (ended) ended(background);
}
