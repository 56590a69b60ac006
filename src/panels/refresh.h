// After a change of files. Whoever made it says what has changed; which panels look again is decided here
// alone.
//
//   PlacesChanged({{.path = target}, panel.location});  // copied from the panel's place to the folder
//   `target`
#pragma once

#include <vector>

#include "panels/model/location.h"
#include "panels/model/side.h"

// How a panel stands to its place.
struct ShownPlace {
  Location place;
  bool tree = false, branch = false;  // it shows what lies below, too
};
ShownPlace PlaceShownIn(Side side);

// Whether the panel can look different after a change of entries in `changed`. Folders are compared by device
// and inode, since links and mounts give one folder several names: this may wait for a disk.
bool ShowsChange(const ShownPlace& shown, const Location& changed);

// Call it in the window's thread. Returns at once; the panels are read again as soon as the window is free.
// Without places the change may have been anywhere.
void PlacesChanged(std::vector<Location> places = {});
