#include "foundation/ui/controls/wrapping_row.h"

#include <QStyle>
#include <QWidget>
#include <algorithm>

#include "foundation/ui/desktop.h"

// What the screen leaves to a row between the margins of its window and beside a scroll bar.
int WrappingRow::Room() const {
  return RoomForWindow(*parentWidget()).width() - 3 * parentWidget()->fontMetrics().height();
}

bool WrappingRow::FitsInto(int width) const {
  return QHBoxLayout::minimumSize().width() <= width;
}

QSize WrappingRow::minimumSize() const {
  const int room = Room();
  return FitsInto(room) ? QHBoxLayout::minimumSize() : QSize(room, heightForWidth(room));
}

QSize WrappingRow::sizeHint() const {
  return FitsInto(Room()) ? QHBoxLayout::sizeHint() : minimumSize();
}

bool WrappingRow::hasHeightForWidth() const {
  return !FitsInto(Room()) || QHBoxLayout::hasHeightForWidth();
}

int WrappingRow::heightForWidth(int width) const {
  return FitsInto(width) ? QHBoxLayout::heightForWidth(width) : PlaceBelowEachOther({0, 0, width, 0}, false);
}

int WrappingRow::minimumHeightForWidth(int width) const {
  return FitsInto(width) ? QHBoxLayout::minimumHeightForWidth(width) : heightForWidth(width);
}

void WrappingRow::setGeometry(const QRect& place) {
  if (FitsInto(place.width())) return QHBoxLayout::setGeometry(place);
  QLayout::setGeometry(place);
  PlaceBelowEachOther(place, true);
}

int WrappingRow::LeastWidth(int index) const {
  const QLayoutItem* item = itemAt(index);
  return item->isEmpty() ? 0 : item->minimumSize().width() + spacing();
}

// What only can grow gets room where nothing in its row has a stretch.
int WrappingRow::Share(int index) const {
  constexpr int kStretch = 1000;
  return stretch(index) * kStretch + itemAt(index)->expandingDirections().testFlag(Qt::Horizontal);
}

int WrappingRow::PlaceBelowEachOther(const QRect& place, bool move) const {
  const QRect room = place.marginsRemoved(contentsMargins());
  int y = room.top();
  for (int first = 0, end = 0; first < count(); first = end) {
    int free = room.width() + spacing(), height = 0, shares = 0;
    for (; end < count() && (end == first || LeastWidth(end) <= std::max(free, 0)); ++end) {
      free -= LeastWidth(end);
      height = std::max(height, itemAt(end)->sizeHint().height());
      shares += Share(end);
    }
    for (int i = first, x = room.left(); move && i < end; ++i) {
      const int width = LeastWidth(i) + (shares ? std::max(free, 0) * Share(i) / shares : 0);
      const QRect own(x, y, width - spacing(), height);
      itemAt(i)->setGeometry(QStyle::visualRect(parentWidget()->layoutDirection(), room, own));
      x += width;
    }
    y += height + spacing();
  }
  return y - spacing() - place.top() + contentsMargins().bottom();
}
