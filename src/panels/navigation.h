// Where commands and buttons lead a panel: to the root, to the parent, to a drive, to where the other panel
// is.
#pragma once

#include <string>
#include <vector>

#include "panels/model/panel_state.h"

// Going to a folder, the root or the parent in one panel does the same in the other one. Not stored.
bool SyncDirChanges();
void SetSyncDirChanges(bool on);

// With a final delimiter; on a connection its address, without the password.
std::string GetPanelPathUrl(Side side);

// Where a row leads: to a folder or archive, else to the place that holds it. Of a search result also its
// name there.
struct RowTarget {
  Location place;
  std::string file;
};
RowTarget PlaceOfEntry(Side side, int row);
// Files are read to tell archives, which takes time: after Esc only the first rows have their answer.
std::vector<RowTarget> PlacesOfEntries(Side side, const std::vector<int>& rows);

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
bool ExchangePlaces();  // false: refused. With the folder tabs: ExchangePanels
// The folder or archive under the cursor of `source`, else its folder, in the other panel.
void OpenInOtherPanel(Side source);

Location PlaceOfDrive(char letter);  // its current folder; a backslash stands for the network
