// Shows the context menus (fileops/shell/context_menu.h) at a point of the screen and does what is chosen.
#pragma once

#include "panels/model/file_item.h"
#include "panels/model/location.h"
#include "panels/model/side.h"

class QPoint;
class QWidget;

namespace shell {

// Of the selected entries, else of the one under the cursor. False: such a panel has none of these menus.
bool ShowShellContextMenu(QWidget* window, Side side, const QPoint& at);
// Of an entry that no panel shows, whose Name is its full path.
bool ShowPathMenu(QWidget* window, const FileData& entry, const QPoint& at);
// Of a folder, a drive or a shell folder. `side` is the panel in which it would open.
bool ShowFolderMenu(QWidget* window, Side side, const Location& place, const QPoint& at, bool withNew = true);

}  // namespace shell
