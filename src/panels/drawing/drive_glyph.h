// What a drive button stands for and shows (panels/ui/drawn_icons.h). The first ones are the kinds of
// volumes.
#pragma once

enum class DriveGlyph {
  Removable = 2,
  Fixed = 3,
  Network = 4,
  Cd = 5,
  Ram = 6,
  Neighborhood = 100,
  Connection = 101,
  Unavailable = 102,  // a share that is not mounted now
};
