// What the commands on entries of a panel have in common.
#pragma once

#include <functional>
#include <future>
#include <memory>
#include <optional>

#include "fileops/guards/known_folders.h"
#include "fileops/panel_entries.h"
#include "panels/model/side.h"

class QWidget;

// While a dialog has the keyboard, no panel shows its cursor. So the entry under it looks selected for as
// long as this lives.
struct ChosenEntries : PanelEntries {
  std::unique_ptr<PanelState, std::function<void(PanelState*)>> selected = {};
};
// Nothing: there is nothing to work on, and the user knows.
std::optional<ChosenEntries> TakeEntriesOrTell(QWidget* window, Side side);
// Looks at folders while a window opens, which must not wait for a disk.
using FoldersSeen = std::shared_future<KnownFolders>;
FoldersSeen LookAside(std::function<void(KnownFolders&)> note);
// At those of the entries, which stay in use while the user is asked.
// `target` is the proposed folder. It is not waited for: the user may choose another because it does not
// answer.
FoldersSeen LookAtFolders(const PanelEntries& taken, const std::string& target = {});
void TellWarning(QWidget* window, const std::string& text);
