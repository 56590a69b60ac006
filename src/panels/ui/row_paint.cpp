#include "panels/ui/row_paint.h"

#include "foundation/ui/shades.h"
#include "panels/drawing/row_layout.h"

namespace {

// Colours that were chosen for a white list get lighter on a dark one, until they can be read.
QColor Readable(QColor ink, const QColor& back) {
  if (!IsDark(back)) return ink;
  for (int i = 0; i < 6 && qGray(ink.rgb()) < qGray(back.rgb()) + 90; ++i) ink = Mixed(ink, Qt::white, 0.2);
  return ink;
}

}  // namespace

QColor FromNumber(int color) {
  return {color & 255, color >> 8 & 255, color >> 16 & 255};
}

int ToNumber(const QColor& color) {
  return color.red() | color.green() << 8 | color.blue() << 16;
}

QPalette ListPalette(const PanelColors& colors, QPalette list, const QPalette& desktop) {
  const QColor back = colors.back >= 0 ? FromNumber(colors.back) : desktop.color(QPalette::Base);
  const QColor usual = desktop.color(QPalette::Text);
  const QColor text = colors.fore >= 0   ? FromNumber(colors.fore)
                      : colors.back >= 0 ? InkOn(back, usual)
                                         : usual;
  list.setColor(QPalette::Base, back);
  list.setColor(QPalette::Text, text);
  return list;
}

RowPaint PaintOf(const PanelColors& colors, const QPalette& list, int itemColor, bool selected, bool cursor) {
  const QColor base = list.color(QPalette::Base), text = list.color(QPalette::Text);
  const RowColors row = ColorsOf(colors, itemColor, selected, cursor);
  const bool bar = row.cursorBar || row.selectionBar;
  const QColor frame = colors.cursor >= 0 ? FromNumber(colors.cursor) : list.color(QPalette::Highlight);
  QColor back = row.back >= 0 ? FromNumber(row.back) : row.cursorBar ? text : base;
  if (cursor && !bar) back = Mixed(back, frame, 0.14);
  QColor ink = row.ink >= 0 ? FromNumber(row.ink) : bar ? base : text;
  if (row.marked || itemColor >= 0) ink = Readable(ink, back);
  return {back, ink, cursor && !row.cursorBar ? frame : QColor(), row.bold};
}
