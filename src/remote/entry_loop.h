// What jobs on servers and in plug-ins do alike for their panels.
#pragma once

#include <functional>

#include "fileops/job/entry_states.h"
#include "foundation/work/progress.h"
#include "remote/connections/remote_folder.h"

namespace remote {

// Calls `work` for each of `count` entries until one stops the job; done ones lose their selection.
void WorkOnEntries(std::size_t count, Progress& progress, EntryStates& states,
                   const std::function<CopyResult(std::size_t entry)>& work);

}  // namespace remote
