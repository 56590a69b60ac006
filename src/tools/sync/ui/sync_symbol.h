// Draws the symbol between the two sides of a row, in the list, on the "Show" buttons and on paper.
#pragma once

#include <QColor>
#include <QRectF>

#include "tools/sync/sync_row.h"

class QPainter;

namespace tools {

struct SyncColors {
  QColor toRight, toLeft, unequal, text;
};
SyncColors SyncColorsOn(bool darkBackground, const QColor& text);

void PaintSyncSymbol(QPainter& painter, SyncSymbol symbol, const QRectF& square, const SyncColors& colors);

}  // namespace tools
