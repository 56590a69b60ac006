// Draws the lines and boxes of trees, in panels and in the folder chooser.
#pragma once

#include <QPalette>
#include <QRect>

#include "panels/tree/tree_row.h"

class QPainter;

// The lines and the box of one row, left of its icon.
void PaintTreeLines(QPainter& painter, const QRect& place, const TreeRow& row, const QPalette& colors);
