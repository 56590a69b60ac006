// Where commands and buttons lead a panel: to the root, to the parent, to a drive, to where the other panel
// is.
#pragma once

#include "panels/model/panel_state.h"

// While on, going to the root or the parent in one panel does the same in the other one.
bool& SyncDirChanges();

void GoToRoot(int side);
void GoToParent(int side);
// The drive of the other panel opens where that one stands, any other where it was left.
void ChooseDrive(int side, char letter);
void ToggleBranchView(int side);

// These refuse empty panels and trees with a beep.
void TargetEqualsSource();
void ExchangePanels();
// The folder or archive under the cursor of `source`, else its folder, in the other panel.
void OpenInOtherPanel(int source);
