// Work on the entries of a panel that needs a connection. It runs like a local copy: in a worker, with a
// window that shows it, while the panel follows.
#pragma once

#include <functional>

#include "fileops/job/operation.h"
#include "fileops/job/panel_entries.h"
#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/work/event_sound.h"
#include "remote/connections/remote_folder.h"
#include "remote/connections/slots.h"

namespace remote {

// What the body of a job gets, in its worker.
struct ServerWork {
  TProtoFtp& transport;
  Operation& operation;
  const PanelEntries& taken;
  EntryStates& states;

  // Calls `work` for each entry until one stops the job; done ones lose their selection.
  void ForEach(const std::function<CopyResult(std::size_t entry)>& work) const;
};

struct ServerJob {
  ConnectionPtr connection;
  Side side;  // of the entries
  PanelEntries taken;
  int action;                          // its text
  std::vector<Location> changed = {};  // for PlacesChanged at its end (panels/refresh.h)
  const char* sound = kTransferComplete;
  ProgressLayout layout = ProgressLayout::OneBarMinimizable;
  bool entriesLeave = false;
};
// Returns at once, so `body` must own what it touches.
void StartServerJob(ServerJob job, std::function<void(const ServerWork&)> body);

// A short call in a worker, while the window waits. A connection that it loses shows in the panels.
void AwaitOnServer(const ConnectionPtr& connection, const std::function<void(TProtoFtp&)>& call);

}  // namespace remote
