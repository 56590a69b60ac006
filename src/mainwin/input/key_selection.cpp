#include "mainwin/input/key_selection.h"

#include <algorithm>

void KeySelection::Begin(const PanelState& panel) {
  if (!running_) on_ = panel.CursorItem() && !panel.Has(panel.rows.Cursor());
  running_ = true;
}

void KeySelection::Line(PanelState& panel, int direction) {
  Begin(panel);
  const int row = panel.rows.Cursor();
  panel.Set(row, row, on_);
  panel.rows.SetCursor(row + direction);
}

// The cursor stops one entry behind the range, so that the next page goes on there.
void KeySelection::Page(PanelState& panel, int direction) {
  constexpr int kLeastRows = 3;
  Begin(panel);
  const int row = panel.rows.Cursor(), last = panel.List().Count() - 1;
  const int lines = std::max(panel.rows.RowsPerColumn() * panel.rows.Columns(), kLeastRows);
  const auto at = [&](int rows) { return std::clamp(row + direction * rows, 0, std::max(last, 0)); };
  panel.Set(row, at(lines - 3), on_);
  panel.rows.SetCursor(at(lines - 2));
}

void KeySelection::ToEnd(PanelState& panel, int direction) {
  Begin(panel);
  const int end = direction < 0 ? 0 : panel.List().Count() - 1;
  panel.Set(panel.rows.Cursor(), end, on_);
  panel.rows.SetCursor(end);
}

void ToggleUnderCursor(PanelState& panel, bool moveDown) {
  if (!panel.CursorItem()) return;
  const int row = panel.rows.Cursor();
  panel.Set(row, row, !panel.Has(row));
  if (moveDown) panel.rows.SetCursor(row + 1);
}
