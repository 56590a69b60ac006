// The program's own artwork: small drawings made of coloured shapes, sharp at every size and scale.
#pragma once

#include <QIcon>

#include "panels/drawing/drive_glyph.h"
#include "panels/drawing/file_icon.h"

QIcon IconOfLibrary(
    int number);  // 7: "7.png" in the folder of the user's icons (IconLib); null: there is none
QIcon DrawnIcon(StandardIcon icon);
QIcon ProgramIcon();  // for windows: the first of the user's icons, else our own

QIcon DriveIcon(DriveGlyph glyph);

// The buttons at the end of a path.
enum class PathGlyph { Hotlist, History };
QIcon PathIcon(PathGlyph glyph);

// A small arrow in the lower left corner marks a file that is a link.
void PaintLinkMark(QPainter& painter, const QRect& icon);
