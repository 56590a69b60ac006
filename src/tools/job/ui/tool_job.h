// Runs the work of a tool in a worker, while the window shows its progress.
//
//   RunToolJob(window, "CRC", [&](OperationHost& host, auto& progress) { result = Work(host, *progress); });
//   FoldersChanged(result.folders);
#pragma once

#include <functional>
#include <set>

#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/work/operation_host.h"
#include "panels/model/location.h"

class QWidget;

namespace tools {

using ToolJob = std::function<void(OperationHost& host, const std::shared_ptr<Progress>& progress)>;

// Runs the job in a worker and returns when it has ended; rethrows what it throws. `show` opens the window
// that blocks `window` meanwhile. Other windows stay usable.
void RunToolJob(QWidget* window, const ToolJob& job,
                const std::function<void(std::shared_ptr<Progress>)>& show);
// The same with the usual progress window.
void RunToolJob(QWidget* window, std::string_view action, const ToolJob& job);

// Has the panels read again that show one of these folders.
void FoldersChanged(const std::set<std::string>& folders);

// False: the active panel shows no folder, and the user has been told that the tool is not supported there.
bool ActivePanelIsLocal();

}  // namespace tools
