// Runs the work of a command on archives in a worker, with a window that can go to the background. At its end
// the sound plays and both panels are read again.
#pragma once

#include <functional>

#include "fileops/job/entry_states.h"
#include "fileops/job/operation.h"
#include "fileops/job/panel_entries.h"
#include "foundation/work/event_sound.h"
#include "panels/model/side.h"

class QWidget;

namespace archives {

struct ArchiveJob {
  Side side;
  PanelEntries taken;  // without rows when no panel shows them
  // Runs in the worker, perhaps when the command that made it has long returned: it must own what it uses.
  // Entries that it notes as done are deselected. False: cancelled or failed.
  std::function<bool(Operation&, EntryStates&)> work;
  const char* sound = kPackComplete;
  bool entriesLeave = false;  // the panel loses the entries: they are moved or deleted
};
void StartArchiveJob(QWidget* window, ArchiveJob job);

}  // namespace archives
