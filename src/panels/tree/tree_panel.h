// Panels in tree view, which lead the other panel. With the setting oldStyleTree the tree has all folders of
// the drive, from the cache; else each level is read when it is expanded.
#pragma once

#include <string_view>

#include "panels/load.h"
#include "panels/model/side.h"
#include "panels/tree/tree_row.h"

// Loads the tree of the drive that holds the place; for the provider of local folders. False: it cannot be
// read.
bool LoadTreePanel(Side side, const Location& place, const LoadOptions& options);

TreeRow PanelTreeRow(Side side, int row);  // how a row of the panel stands in its tree
// These are about the folder under the cursor.
void ExpandPanelTreeItem(Side side);    // reads its subfolders, also when it is expanded already
bool CollapsePanelTreeItem(Side side);  // false: it was not expanded
void ToggleTreeItem(Side side);         // as a click on its box. Does nothing in other views
void GoToTreeParent(Side side);
// Expands the tree to this folder, marks it as the current one and puts the cursor there; loads the tree of
// another drive for that. Does nothing in other views and for places on no disk.
void ShowPathInTreePanel(std::string_view path, Side side);
// Marks the folder that the other panel shows. -1: none.
void SetCurrentTreeRow(Side side, int row);
