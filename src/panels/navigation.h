// Commands and buttons that lead a panel to another place: the root, the parent, a drive, the place of the
// other panel.
#pragma once

#include <string>
#include <vector>

#include "panels/model/panel_state.h"

// The switch "Synchronous directory changes": going to a folder, the root or the parent in one panel does the
// same in the other one. Off at each start.
bool SyncDirChanges();
void SetSyncDirChanges(bool on);

// The panel's path with a final delimiter; on a server its address, without the password.
std::string GetPanelPathUrl(Side side);

// Where an entry leads: a folder or archive to itself, any other file to its folder. `file` is the file's
// name there, for search results only.
struct RowTarget {
  Location place;
  std::string file;
};
RowTarget PlaceOfEntry(Side side, int row);
// Waits for a worker that reads the files' first bytes to recognise archives. After Esc the answer has fewer
// places than rows.
std::vector<RowTarget> PlacesOfEntries(Side side, const std::vector<int>& rows);

// Goes one level up, as Enter on ".." does, and puts the cursor on the folder that was left. From search
// results it goes back to the folder before them.
void OpenParent(Side side);

// For buttons and keys: these lead both panels when SyncDirChanges is on.
void GoToRoot(Side side);
void GoToParent(Side side);
// Opens the folder that the other panel shows when that is on this drive, else the last one used there.
void ChooseDrive(Side side, char letter);
void ToggleBranchView(Side side);

// These beep and do nothing where a panel is empty or a tree is in the way.
void TargetEqualsSource();
bool ExchangePlaces();  // false: refused. ExchangePanels (panels/tabs/) also exchanges the current tabs
// The folder or archive under the cursor of `source`, else its folder, in the other panel.
void OpenInOtherPanel(Side source);

Location PlaceOfDrive(char letter);  // "c:", which loads the last folder used there; '\\' is the network
