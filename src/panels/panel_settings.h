// What the settings file keeps of each panel: place, view, sort order and masks. At start:
//
//   const Location place = LoadPanelSettings(side);  // for both sides, then SetSavedViews();
//   SavedPlaces places;
//   if (!places.Open(side, place)) ... tell the user ...
#pragma once

#include <vector>

#include "panels/model/location.h"
#include "panels/model/side.h"
#include "platform/files/locks.h"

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
// Opens the places of the last run. A plug-in can crash the program while it does so, and also when it is
// asked for icons soon after. So the settings note each place until this object goes, and a plug-in that is
// noted when the next start comes is not opened then.
class SavedPlaces {
 public:
  SavedPlaces();
  ~SavedPlaces();
  SavedPlaces(const SavedPlaces&) = delete;
  // False: the last start died over it. StartRoot() is loaded in its stead, and the caller tells the user.
  bool Open(Side side, const Location& place);

 private:
  FileLock starting_;  // free when the start that has left notes is dead
  std::vector<Location> deadly_;
  bool noted_[2] = {};
};
