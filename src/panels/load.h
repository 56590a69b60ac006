// Loading a panel: any place becomes the list that the panel shows. A worker reads it while the window
// paints; the calls return when the list is there.
//
//   LoadPanelPath(kLeft, {.path = "c:\\home"}, {.cursorName = "me"});
//   const auto size = AwaitForPanel([path](Progress&, OperationHost&) { return SizeOf(path); });
//   if (!size) return;  // the user pressed Esc
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <type_traits>

#include "foundation/work/operation_host.h"
#include "foundation/work/progress.h"
#include "panels/model/panel_state.h"
#include "panels/read_folder.h"

struct LoadOptions {
  bool branchView = false;    // all files below the place in one list
  bool quiet = false;         // a place that cannot be read leaves the panel as it is, and nobody is asked
  bool keepPosition = false;  // top line and cursor stay on their entries
  bool record = true;         // adds the place to the panel's history
  bool exchanging = false;  // the other panel leaves this place next, so a server needs no second connection
  std::string cursorName = {};  // of the entry that gets the cursor
};

// False only for a quiet load that failed. Any other load shows the place, or the nearest folder that can be
// read.
bool LoadPanelPath(Side side, const Location& place, const LoadOptions& options = {});
// Reads the place again, for changes on the disk. The selection stays, and the cursor unless it gets a name.
void RereadPanel(Side side, std::string cursorName = {});
// For the user's own command: trees and servers are listed anew, too, and search results lose missing files.
void RereadCurrentPanel();

Side SideOfHistory();                // the active panel; beside a tree the panel that the tree leads
void GoInDirHistory(int direction);  // -1 back, 1 forward
void GotoDirHistoryEntry(Side side, int index);
void ReturnToLocalDir(Side side);  // when the connection that the panel shows is closed

// What every loader ends with: puts the listing into the panel. When nothing has changed since the last one,
// the old list stays, with cursor and selection; else entries that are still there stay selected.
void InstallListing(Side side, PanelListing listing, const LoadOptions& options);
// The entry that gets the cursor in a new list: cursorName, else PanelState::cursorNameAfterReread, which
// this clears. "": none was asked for.
std::string TakeCursorName(PanelState& panel, const LoadOptions& options);

// How the window waits for a worker; the main window sets it at start. Without it, in tests, jobs run at
// once.
struct PanelWaiting {
  // Runs the job in a worker and returns when it is done. With `mayLeave` the user can give up a job that
  // hangs: false is returned and the worker goes on alone.
  std::function<bool(std::function<void(Progress&)> job, bool mayLeave)> run;
  std::shared_ptr<OperationHost> host;  // for questions and beeps
};
void SetPanelWaiting(PanelWaiting waiting);
// Runs `job` in a worker and waits for it. With `mayLeave` the job must own all that it uses, since it may go
// on after the return (false). While one runs, LoadPanelPath does nothing.
bool RunForPanel(std::function<void(Progress&, OperationHost&)> job, bool mayLeave = true);
// The same for a job with a result. std::nullopt: the user gave it up.
template <class Job>
auto AwaitForPanel(Job job, bool mayLeave = true) {
  using Result = std::optional<std::invoke_result_t<Job&, Progress&, OperationHost&>>;
  const auto result = std::make_shared<Result>();
  auto run = [result, job = std::move(job)](Progress& progress, OperationHost& host) mutable {
    result->emplace(job(progress, host));
  };
  return RunForPanel(std::move(run), mayLeave) ? std::move(*result) : Result();
}
OperationHost& PanelHost();  // for messages and questions over the main window
