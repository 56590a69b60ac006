#include "foundation/ui/controls/sortable_list.h"

#include <QKeyEvent>
#include <algorithm>

SortableList::SortableList(QWidget* parent) : ListControl(parent) {
  OnKey = [this](QKeyEvent& event) { return MoveByKey(event); };
  OnPress = [this](QMouseEvent& event) {
    dragging_ = event.button() == Qt::LeftButton && List().RowAt(event.pos().x(), event.pos().y()) >= 0;
    return false;
  };
  OnMove = [this](QMouseEvent& event) {
    if (dragging_ && (event.buttons() & Qt::LeftButton)) Drag(event.pos());
  };
  OnRelease = [this](QMouseEvent&) { dragging_ = false; };
}

bool SortableList::MoveByKey(const QKeyEvent& event) {
  const bool back = event.key() == (Sideways() ? Qt::Key_Left : Qt::Key_Up);
  const bool on = event.key() == (Sideways() ? Qt::Key_Right : Qt::Key_Down);
  if (!(event.modifiers() & Qt::ShiftModifier) || (!back && !on)) return false;
  MoveTo(Cursor() + (back ? -1 : 1));
  return true;
}

// Beyond an edge the row goes to the first one out of sight, so the list scrolls.
void SortableList::Drag(const QPoint& point) {
  const int at = Sideways() ? point.x() : point.y();
  const int step = Sideways() ? List().ColumnWidth() : List().RowHeight();
  MoveTo(at < 0 ? List().Top() - 1 : std::min(List().Top() + at / step, List().LastVisible() + 1));
}

void SortableList::MoveTo(int row) {
  const int from = ChosenRow();
  if (from < 0) return;
  row = std::clamp(row, 0, List().Count() - 1);
  if (row == from) return;
  OnMoveRow(from, row);
  List().SetCursor(row);
  List().AllChanged();
}
