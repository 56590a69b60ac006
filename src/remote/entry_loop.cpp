#include "remote/entry_loop.h"

namespace remote {

void WorkOnEntries(std::size_t count, Progress& progress, EntryStates& states,
                   const std::function<CopyResult(std::size_t)>& work) {
  for (std::size_t i = 0; i < count && progress.GoOn(); ++i) {
    states.Set(i, EntryStates::Running);
    const CopyResult end = work(i);
    states.Set(i, end == kDone ? EntryStates::Done : EntryStates::Skipped);
    if (end == kStopped) return;
  }
}

}  // namespace remote
