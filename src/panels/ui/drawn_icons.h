// The program's own artwork: small drawings made of coloured shapes, sharp at every size and scale.
#pragma once

#include <QIcon>

#include "panels/file_icon.h"

QIcon DrawnIcon(StandardIcon icon);
QIcon ProgramIcon();  // of the window

// What a drive button shows. The first ones are the kinds of volumes.
enum class DriveGlyph {
  Removable = 2,
  Fixed = 3,
  Network = 4,
  Cd = 5,
  Ram = 6,
  Neighborhood = 100,
  Connection = 101,
  Unavailable = 102,
};
QIcon DriveIcon(DriveGlyph glyph);

// The buttons at the end of a path.
enum class PathGlyph { Hotlist, History };
QIcon PathIcon(PathGlyph glyph);

// A small arrow in the lower left corner marks a file that is a link.
void PaintLinkMark(QPainter& painter, const QRect& icon);
