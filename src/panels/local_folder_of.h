// Which folder on a disk stands behind a panel: the one it shows, in a tree that under the cursor, around an
// archive the one it lies in, and for the desktop its own. With a final backslash.
#pragma once

#include <string>

#include "panels/model/panel_state.h"

std::string LocalFolderOf(const PanelState& panel);     // where there is none: the last one it showed
std::string ShownLocalFolder(const PanelState& panel);  // where there is none: ""
