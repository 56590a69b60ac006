// The commands that copy, move and link entries of a panel, from the question for the target to panels that
// show what came of it.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "fileops/job/operation.h"
#include "fileops/job/panel_entries.h"
#include "fileops/job/ui/command_steps.h"
#include "panels/model/side.h"

class QWidget;

struct CopyCommand {
  OperationKind kind = OperationKind::Copy;
  Side side = kLeft;        // of the source
  std::string target = {};  // proposed folder
  bool samePanel = false;   // asks for new names only
  bool fromMouse = false;   // something was dropped: the user may not want to be asked
  FolderLook seen = {};     // for StartTransfer, when the user was asked before it
};
void CopyMoveCommand(QWidget* window, const CopyCommand& command);
// The same without the first question: `command.target` is what the user has typed elsewhere.
void StartCopyMove(QWidget* window, const CopyCommand& command, PanelEntries taken, const FolderLook& seen);

// The same without any question for a target: `command.target` is a folder, taken as it stands.
struct GivenTransfer {
  std::uint32_t flags = 0;                // overwrite::
  std::vector<std::string> targets = {};  // the full path for each entry, where its own name does not count
  std::function<std::string(const FileData&)> objection = {};  // as in CopyJob
  std::function<void(bool all)> ended = {};  // on the worker's thread; `all`: every entry was brought
};
void StartTransfer(QWidget* window, const CopyCommand& command, PanelEntries taken, GivenTransfer transfer);

// What the copy dialog's "Queue" button calls. `target` is as ExpandTargetPath gives it, `flags` are the bits
// of overwrite::. Set once at start.
using QueueButton =
    std::function<void(OperationKind kind, const PanelEntries& entries, const FolderLook& seen,
                       const std::string& target, std::uint32_t flags)>;
void SetQueueButton(QueueButton queue);
