#include "panels/ui/tree_lines.h"

#include <QPainter>

void PaintTreeLines(QPainter& painter, const QRect& place, const TreeRow& row, const QPalette& colors) {
  const int height = place.height(), middle = place.top() + height / 2;
  const QColor back = colors.color(QPalette::Base), ink = colors.color(QPalette::Text);
  const QColor line((back.red() * 2 + ink.red()) / 3, (back.green() * 2 + ink.green()) / 3,
                    (back.blue() * 2 + ink.blue()) / 3);
  for (int level = 0; level <= std::min(row.depth, kTreeLevels - 1); ++level)
    if (row.HasLine(level))
      painter.fillRect(place.left() + TreeLineX(level, height), place.top(), 1, height, line);
  if (row.depth < 0 || row.depth >= kTreeLevels) return;

  const int x = place.left() + TreeLineX(row.depth, height);
  painter.fillRect(x, place.top(), 1, height / 2 + 1, line);
  painter.fillRect(x, middle, height / 2, 1, line);
  if (!row.HasBox()) return;
  const int half = TreeBoxHalf(height) - 1;
  painter.fillRect(x - half, middle - half, 2 * half + 1, 2 * half + 1, line);
  painter.fillRect(x - half + 1, middle - half + 1, 2 * half - 1, 2 * half - 1, back);
  painter.fillRect(x - half + 2, middle, 2 * half - 3, 1, ink);
  if (row.hidden) painter.fillRect(x, middle - half + 2, 1, 2 * half - 3, ink);
}
