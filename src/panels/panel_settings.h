// What the panels keep from run to run: place, view, sort order and masks.
#pragma once

#include <string>
#include <string_view>

#include "panels/model/location.h"
#include "panels/model/side.h"

// Sets all of it but the place, which is returned and still to be loaded.
Location LoadPanelSettings(Side side);
// After both panels have been read: what a panel goes back to when it leaves its tree.
void SettleSavedViews();
// At the end by the settings savePath and savePanels; `all` on the user's wish.
void SavePanelSettings(bool all);

// A dead server must not hold the start: where no volume answers in time, StartRoot() is taken. Waits through
// RunForPanel.
Location ReachableOr(const Location& place);
// Loads the place of the last run. When the last start died over that (a plug-in can crash), StartRoot() is
// loaded and false returned: say so.
bool OpenSavedPlace(Side side, const Location& place);
