// Where commands and buttons lead a panel: to the root, to the parent, to a drive, to where the other panel
// is.
#pragma once

#include <functional>

#include "panels/model/panel_state.h"

// Going to a folder, the root or the parent in one panel does the same in the other one. Not stored.
bool SyncDirChanges();
void SetSyncDirChanges(bool on);

// Asked before a panel leaves its place; false keeps it there. Set by the folder tabs, which may be locked.
void SetMayLeavePlace(std::function<bool(Side side)> ask);
bool MayLeavePlace(Side side);

// Goes one level up, as Enter on ".." does, also where the list shows none. The cursor goes to what was left.
void OpenParent(Side side);

// The buttons and keys for the root and the parent: they lead both panels when SyncDirChanges is on.
void GoToRoot(Side side);
void GoToParent(Side side);
// The drive of the other panel opens where that one stands, any other where it was left.
void ChooseDrive(Side side, char letter);
void ToggleBranchView(Side side);

// These refuse empty panels and trees with a beep.
void TargetEqualsSource();
void ExchangePanels();
// The folder or archive under the cursor of `source`, else its folder, in the other panel.
void OpenInOtherPanel(Side source);
