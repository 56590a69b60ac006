// A list whose order the user changes: by dragging a row, or with Shift and an arrow key.
#pragma once

#include <functional>

#include "foundation/ui/controls/list_control.h"

class SortableList : public ListControl {
 public:
  explicit SortableList(QWidget* parent = nullptr);

  std::function<void(int from, int to)> OnMoveRow;  // the owner moves it; the cursor follows

 private:
  bool Sideways() { return List().ColumnWidth() > 0; }
  bool MoveByKey(const QKeyEvent& event);
  void Drag(const QPoint& point);
  void MoveTo(int row);

  bool dragging_ = false;
};
