// What the settings file keeps of each panel: place, view, sort order and masks. At start:
//
//   const Location place = LoadPanelSettings(side);  // for both sides, then SetSavedViews();
//   if (!OpenSavedPlace(side, place)) ... tell the user ...
#pragma once

#include <string>
#include <string_view>

#include "panels/model/location.h"
#include "panels/model/side.h"

// Sets view, sort order and masks of the panel. The returned place is still to be loaded.
Location LoadPanelSettings(Side side);
// Sets PanelState::savedView, to which a panel returns from its tree: its own view, or the other panel's when
// it starts as a tree.
void SetSavedViews();
// At the end of the program it saves what the settings savePath and savePanels name; with `all`, for the
// user's command, everything.
void SavePanelSettings(bool all);

// The place itself, or StartRoot() when its volume does not answer within seconds: a dead server must not
// hold the start.
Location ReachableOr(const Location& place);
// Loads the place of the last run. When the program crashed while it opened this place at its last start (a
// plug-in can do that), StartRoot() is loaded in its stead; then the caller tells the user. False: so it was.
bool OpenSavedPlace(Side side, const Location& place);
