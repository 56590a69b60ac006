// Panels in tree view: the folders of one drive below each other. With the setting oldStyleTree the whole
// drive is there, else each level is read when it is expanded.
#pragma once

#include <string_view>

#include "panels/load.h"
#include "panels/model/side.h"
#include "panels/tree/tree_row.h"

// For LoadPanelPath: the tree of the drive that holds the place. False: it has none.
bool LoadTreePanel(Side side, const Location& place, const LoadOptions& options);

TreeRow PanelTreeRow(Side side, int row);  // how a row of the panel stands in its tree
// The folder under the cursor. Its subfolders are read anew, also when it is expanded already.
void ExpandPanelTreeItem(Side side);
bool CollapsePanelTreeItem(Side side);  // false: it was not expanded
void ToggleTreeItem(Side side);         // as a click on its box; nothing in other views
void GoToTreeParent(Side side);
// The tree goes to this folder, to another drive if need be, and marks it as the current one. Does nothing
// for other views and for places that no tree shows.
void ShowPathInTreePanel(std::string_view path, Side side);
// The current folder is the one that the other panel shows. -1: none.
void SetCurrentTreeRow(Side side, int row);
