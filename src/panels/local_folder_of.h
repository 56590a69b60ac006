// The folder on a disk in which commands work for a panel, with a final backslash: the one that the panel
// lists; in a tree the one under the cursor; in an archive the folder of the archive file; on the desktop
// ~/Desktop.
#pragma once

#include <string>

#include "panels/model/panel_state.h"

std::string LocalFolderOf(const PanelState& panel);     // on a server: the last folder that the panel listed
std::string ShownLocalFolder(const PanelState& panel);  // on a server: ""
