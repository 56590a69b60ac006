// The command that deletes entries of a panel.
#pragma once

#include <vector>

#include "panels/model/file_item.h"
#include "panels/model/side.h"

class QWidget;

struct DeleteCommand {
  Side side = kLeft;
  bool trashSwapped = false;  // Shift or the right mouse button: for good in place of into the trash, or back
  bool fromMouse = false;     // something was dropped: the user may not want to be asked
};
void DeleteFilesCommand(QWidget* window, const DeleteCommand& command);
// Entries with full paths that the user has typed: he is asked about folders and protected files only, and
// about all while the panel shows an archive.
void DeleteTypedFiles(QWidget* window, const DeleteCommand& command, std::vector<FileData> entries);
