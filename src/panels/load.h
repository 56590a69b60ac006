// Loading a panel: any place becomes the list that the panel shows. The calls return when that is done; the
// reading itself is a worker's, and the window stays alive meanwhile.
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
  bool branchView = false;      // all files below the place in one list
  bool quiet = false;           // a place that cannot be read leaves the panel as it is; the answer is false
  bool keepPosition = false;    // top line and cursor stay on their entries
  bool record = true;           // in the panel's history
  bool exchanging = false;      // the other panel is about to leave this place
  std::string cursorName = {};  // of the entry that gets the cursor
};

// False only for a quiet load that failed; otherwise the panel shows the place, or what is nearest to it.
bool LoadPanelPath(Side side, const Location& place, const LoadOptions& options = {});
// The same place once more, selection kept, and the cursor if it has no other entry to go to.
void RereadPanel(Side side, std::string cursorName = {});
void RereadCurrentPanel();  // on the user's wish: the active panel, with nothing remembered

Side SideOfHistory();                // the active panel, or the other one when that is a tree
void GoInDirHistory(int direction);  // back and forward: -1, 1
void GotoDirHistoryEntry(Side side, int index);
void ReturnToLocalDir(Side side);  // when the connection that the panel shows is closed

// The one place where a panel gets another list. The same entries of the same place leave the panel as it is,
// selection, cursor and all; else entries that are still there stay selected.
void InstallListing(Side side, PanelListing listing, const LoadOptions& options);
// Where the cursor goes in a new list; "": nobody has asked.
std::string TakeCursorName(PanelState& panel, const LoadOptions& options);

// How the window waits: runs the job in a worker and returns when it is done. A job that may be left gives
// false when the user gave it up because it hangs. Set at start; without it jobs run at once.
struct PanelWaiting {
  std::function<bool(std::function<void(Progress&)> job, bool mayLeave)> run;
  std::shared_ptr<OperationHost> host;  // for questions and beeps
};
void SetPanelWaiting(PanelWaiting waiting);
// A job that may be left must own all that it touches. While one runs, LoadPanelPath does nothing.
bool RunForPanel(std::function<void(Progress&, OperationHost&)> job, bool mayLeave = true);
// What the job returns. Nothing: the user gave it up.
template <class Job>
auto AwaitForPanel(Job job, bool mayLeave = true) {
  using Result = std::optional<std::invoke_result_t<Job&, Progress&, OperationHost&>>;
  const auto result = std::make_shared<Result>();
  auto run = [result, job = std::move(job)](Progress& progress, OperationHost& host) mutable {
    result->emplace(job(progress, host));
  };
  return RunForPanel(std::move(run), mayLeave) ? std::move(*result) : Result();
}
OperationHost& PanelHost();
