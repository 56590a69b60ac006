// Commands that select many entries of a panel at once. Single entries are selected through PanelState.
#pragma once

#include <string_view>

#include "panels/model/panel_state.h"

// `mask`: "*.txt", ">saved search" or "<regular expression". How many entries match; for 0 the caller says
// "No matches found!". Folders are selected only with the setting markDirectories, but always unselected.
int SelectByMask(PanelState& panel, std::string_view mask, bool select);
int SelectByExtension(PanelState& panel, bool select);  // of the entry under the cursor
void SelectAllFiles(PanelState& panel);
void UnselectAllFiles(PanelState& panel);  // RestoreRememberedSelection brings them back
void InvertSelection(PanelState& panel);
