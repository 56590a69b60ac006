#include "tools/sync/ui/sync_symbol.h"

#include <QPainter>

namespace tools {

SyncColors SyncColorsOn(bool darkBackground, const QColor& text) {
  if (darkBackground) return {{128, 255, 128}, {170, 170, 255}, {255, 128, 128}, text};
  return {{0, 128, 0}, {0, 0, 255}, {255, 0, 0}, text};
}

void PaintSyncSymbol(QPainter& painter, SyncSymbol symbol, const QRectF& square, const SyncColors& colors) {
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.translate(square.center());
  painter.scale(square.width() / 14, square.height() / 14);  // from -7 to 7
  painter.setBrush(Qt::NoBrush);
  const auto lines = [&](const QColor& color, double width, const QList<QLineF>& all) {
    painter.setPen(QPen(color, width, Qt::SolidLine, Qt::RoundCap));
    painter.drawLines(all);
  };
  const auto arrow = [&](const QColor& color, double direction) {
    lines(color, 2,
          {{-6 * direction, 0, 5 * direction, 0},
           {1 * direction, -4, 6 * direction, 0},
           {1 * direction, 4, 6 * direction, 0}});
  };
  switch (symbol) {
    case SyncSymbol::None:
      break;
    case SyncSymbol::ToRight:
      arrow(colors.toRight, 1);
      break;
    case SyncSymbol::ToLeft:
      arrow(colors.toLeft, -1);
      break;
    case SyncSymbol::Delete:
      lines(colors.unequal, 2, {{-4, -4, 4, 4}, {-4, 4, 4, -4}});
      break;
    case SyncSymbol::Undecided:
      lines(colors.text, 1,
            {{-4.5, -4.5, 4.5, -4.5}, {4.5, -4.5, 4.5, 4.5}, {4.5, 4.5, -4.5, 4.5}, {-4.5, 4.5, -4.5, -4.5}});
      break;
    case SyncSymbol::Question:
      lines(colors.unequal, 2, {{0, 0.5, 0, 2}, {0, 5.2, 0, 5.4}});
      painter.drawArc(QRectF(-3, -5.5, 6, 6), -90 * 16, 270 * 16);
      break;
    case SyncSymbol::Unequal:
      lines(colors.unequal, 1.6, {{-5, -2, 5, -2}, {-5, 2, 5, 2}, {3, -5, -3, 5}});
      break;
    case SyncSymbol::Equal:
      lines(colors.text, 1.6, {{-5, -2, 5, -2}, {-5, 2, 5, 2}});
      break;
    case SyncSymbol::EqualAsText:
      lines(colors.text, 1.6, {{-5, 2, 5, 2}, {-5, 5, 5, 5}});
      lines(colors.unequal, 1,
            {{-7, -6, -3, -6},
             {-5, -6, -5, -1},
             {-1.5, -6, 1.5, -1},
             {1.5, -6, -1.5, -1},
             {3, -6, 7, -6},
             {5, -6, 5, -1}});
      break;
  }
  painter.restore();
}

}  // namespace tools
