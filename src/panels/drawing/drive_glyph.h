// What a drive button shows. DriveIcon (panels/ui/drawn_icons.h) draws it. The first five have the numbers of
// VolumeKind.
#pragma once

enum class DriveGlyph {
  Removable = 2,
  Fixed = 3,
  Network = 4,
  Cd = 5,
  Ram = 6,
  Neighborhood = 100,
  Connection = 101,
  Unavailable = 102,  // a share that the system knows but has not mounted
};
