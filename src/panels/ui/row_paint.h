// The colours in which a row of a file list is painted, for the panels and for previews of them.
#pragma once

#include <QPalette>

#include "panels/drawing/panel_colors.h"

// The settings keep colours as 0xBBGGRR.
QColor FromNumber(int color);
int ToNumber(const QColor& color);

// `list` with the user's background and text colour, or those of `desktop` where none are chosen. On a
// background of the user's own the text is black or white, unless its colour is chosen too.
QPalette ListPalette(const PanelColors& colors, QPalette list, const QPalette& desktop);

struct RowPaint {
  QColor back, ink;
  QColor frame;  // of the cursor; invalid: none
  bool bold;
};
// `list`: a ListPalette. `itemColor`: by the file's type, below 0 for none.
RowPaint PaintOf(const PanelColors& colors, const QPalette& list, int itemColor, bool selected, bool cursor);
