// The steps that the commands on entries of a panel have in common: take the entries, look at their folders,
// then ask.
//
//   const auto taken = TakeEntriesOrTell(window, side);
//   const FolderLook seen = LookAtFolders(*taken);  // then the dialog, then seen.get()
#pragma once

#include <functional>
#include <future>
#include <memory>
#include <optional>
#include <string>

#include "fileops/guards/seen_folders.h"
#include "fileops/job/panel_entries.h"
#include "foundation/work/operation_host.h"
#include "panels/model/side.h"

class QWidget;

// While a dialog has the keyboard, no panel shows its cursor. So a single entry under the cursor is shown as
// selected for as long as this object lives.
struct ChosenEntries : PanelEntries {
  std::unique_ptr<PanelState, std::function<void(PanelState*)>> selected = {};
};
// Empty: the panel has no entry to work on, and the user was told.
std::optional<ChosenEntries> TakeEntriesOrTell(QWidget* window, Side side);

// The topics that F1 shows in the questions before and during a job.
constexpr int kCopyHelp = 440, kDeleteHelp = 146;
bool Agrees(QWidget* window, int help, std::string question, BoxButtons buttons = BoxButtons::YesNo,
            std::string caption = "Zarvane");

// The folders of a command as they were before the user was asked. They are looked at on a thread of their
// own, since no window waits for a disk.
using FolderLook = std::shared_future<SeenFolders>;
FolderLook LookAside(std::function<void(SeenFolders&)> note);
// Looks at the folders of the entries and holds them open while the user is asked. `target`, the proposed
// folder, is not waited for: the user may choose another because that one does not answer.
FolderLook LookAtFolders(const PanelEntries& taken, const std::string& target = {});
// Whether another folder has taken the place of the one that a panel shows. The user is told, and the panels
// are read again.
bool ShowsSwappedFolder(QWidget* window, const PanelEntries& taken, const FolderLook& seen);
void RereadPanelsAt(const std::string& folder);
