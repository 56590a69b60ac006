// Has the panels read again after files have changed. Whoever changed them names the places; which panels
// show any of it is decided here alone. After files were moved from the panel to the folder `target`:
//
//   PlacesChanged({{.path = target}, panel.location});
#pragma once

#include <vector>

#include "panels/model/location.h"
#include "panels/model/side.h"

// A panel's place, and how much of what lies below it the panel shows.
struct ShownPlace {
  Location place;
  bool tree = false;    // the folders of the whole drive
  bool branch = false;  // all files below the place
};
ShownPlace PlaceShownIn(Side side);

// Whether the panel can look different after a change of entries in `changed`. Folders are compared by device
// and inode, since links and mounts give one folder several names: this may wait for a disk.
bool ShowsChange(const ShownPlace& shown, const Location& changed);

// Call it in the window's thread. Returns at once; the panels are read again as soon as the window is free.
// Without places the change may have been anywhere.
void PlacesChanged(std::vector<Location> places = {});
