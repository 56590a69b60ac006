#include "foundation/controls/list_state.h"

#include <algorithm>
#include <cstdint>
#include <limits>

namespace {

int FloorDiv(int a, int b) {
  return a >= 0 ? a / b : -((-a + b - 1) / b);
}

int CeilDiv(int a, int b) {
  return (a + b - 1) / b;
}

// The height of so many rows, cut to what an int holds: rows far outside of the window may lie beyond it.
int Pixels(int rows, int rowHeight) {
  constexpr std::int64_t kFar = 1 << 30;
  return static_cast<int>(std::clamp(std::int64_t{rows} * rowHeight, -kFar, kFar));
}

// Where row `at` or a later one goes when rows are inserted before it, or removed from there on.
int AfterInsert(int row, int at, int rows) {
  return row >= at ? row + rows : row;
}
int AfterRemove(int row, int at, int rows) {
  return row < at ? row : std::max(at, row - rows);
}

}  // namespace

bool RowBits::Has(int row) const {
  return row >= 0 && row < static_cast<int>(bits_.size()) && bits_[row];
}

void RowBits::Set(int first, int last, bool on) {
  if (first > last) std::swap(first, last);
  first = std::max(first, 0);
  last = std::min(last, rows_ - 1);
  if (first > last || (!on && selected_ == 0)) return;
  bits_.resize(rows_);
  for (int row = first; row <= last; ++row) {
    if (bits_[row] == on) continue;
    bits_[row] = on;
    selected_ += on ? 1 : -1;
  }
  if (selected_ == 0) bits_.clear();
}

void RowBits::Resize(int rows) {
  if (rows < rows_) Set(rows, rows_ - 1, false);
  rows_ = std::max(rows, 0);
  if (!bits_.empty()) bits_.resize(rows_);
}

void RowBits::Insert(int at, int rows) {
  rows_ += rows;
  if (!bits_.empty()) bits_.insert(bits_.begin() + at, rows, false);
}

void RowBits::Remove(int at, int rows) {
  Set(at, at + rows - 1, false);
  rows_ -= rows;
  if (!bits_.empty()) bits_.erase(bits_.begin() + at, bits_.begin() + at + rows);
}

ListState::~ListState() {
  Link(nullptr);
}

void ListState::RowsChanged(int first, int last) const {
  if (changed) changed(first, last);
}

void ListState::SetCount(int rows) {
  const int before = count_;
  count_ = std::max(rows, 0);
  cursor_ = std::clamp(cursor_, 0, std::max(count_ - 1, 0));
  anchor_ = std::clamp(anchor_, 0, std::max(count_ - 1, 0));
  Layout();
  RowsChanged(0, std::max(before, count_) - 1);
}

void ListState::InsertRows(int at, int rows) {
  if (rows <= 0) return;
  at = std::clamp(at, 0, count_);
  if (count_ > 0) {
    cursor_ = AfterInsert(cursor_, at, rows);
    anchor_ = AfterInsert(anchor_, at, rows);
    top_ = AfterInsert(top_, at, rows);
  }
  count_ += rows;
  Layout();
  RowsChanged(at, count_ - 1);
}

void ListState::RemoveRows(int at, int rows) {
  at = std::clamp(at, 0, count_);
  rows = std::min(rows, count_ - at);
  if (rows <= 0) return;
  const int before = count_;
  count_ -= rows;
  const int last = std::max(count_ - 1, 0);
  cursor_ = std::min(AfterRemove(cursor_, at, rows), last);
  anchor_ = std::min(AfterRemove(anchor_, at, rows), last);
  top_ = AfterRemove(top_, at, rows);
  Layout();
  RowsChanged(at, before - 1);
}

void ListState::SetCursor(int row) {
  cursor_ = std::clamp(row, 0, std::max(count_ - 1, 0));
  Reveal(cursor_);
  Changed();
}

void ListState::SetCursorPartly(int row) {
  row = std::clamp(row, 0, std::max(count_ - 1, 0));
  if (row < top_ || row > LastVisible()) return SetCursor(row);
  cursor_ = row;
  Changed();
}

int ListState::Target(ListMove move) const {
  const int page = std::max(rowsPerColumn_ * Columns() - 1, 1);
  const int column = columnWidth_ > 0 ? rowsPerColumn_ : 0;
  int row = cursor_;
  switch (move) {
    case ListMove::Up:
      row -= 1;
      break;
    case ListMove::Down:
      row += 1;
      break;
    case ListMove::Left:
      row -= column;
      break;
    case ListMove::Right:
      row += column;
      break;
    case ListMove::PageUp:
      row -= page;
      break;
    case ListMove::PageDown:
      row += page;
      break;
    case ListMove::Home:
      row = 0;
      break;
    case ListMove::End:
      row = count_ - 1;
      break;
  }
  return std::clamp(row, 0, std::max(count_ - 1, 0));
}

int ListState::OwnLastTop() const {
  if (columnWidth_ > 0) return std::max(CeilDiv(count_, rowsPerColumn_) - Columns(), 0) * rowsPerColumn_;
  return std::max(count_ - rowsPerColumn_, 0);
}

int ListState::LastTop() const {
  return linked_ ? std::max(OwnLastTop(), linked_->OwnLastTop()) : OwnLastTop();
}

void ListState::SetTop(int row) {
  row = std::clamp(row, 0, LastTop());
  if (columnWidth_ > 0) row -= row % rowsPerColumn_;
  if (row == top_) return;
  top_ = row;
  Changed();
  if (linked_) linked_->SetTop(row);
}

void ListState::Reveal(int row) {
  const int visible = rowsPerColumn_ * Columns();
  if (row < top_) return SetTop(row);
  if (row < top_ + visible) return;
  SetTop(columnWidth_ > 0 ? row - rowsPerColumn_ * (Columns() - 1) : row + 1 - rowsPerColumn_);
}

void ListState::SetRowHeight(int pixels) {
  rowHeight_ = std::max(pixels, 1);
  Layout();
  AllChanged();
}

int ListState::ColumnWidth() const {
  return columnWidth_ > 0 ? std::clamp(columnWidth_, 1, std::max(width_, 1)) : 0;
}

void ListState::SetColumnWidth(int pixels) {
  pixels = std::max(pixels, 0);
  if (pixels == columnWidth_) return;
  const bool cursorWasVisible = Visible(cursor_);
  columnWidth_ = pixels;
  if (pixels > 0) offset_ = 0;
  Layout();
  if (cursorWasVisible) Reveal(cursor_);
  AllChanged();
}

void ListState::SetContentWidth(int pixels) {
  if (pixels == contentWidth_) return;
  contentWidth_ = pixels;
  Layout();
  AllChanged();
}

int ListState::LastOffset() const {
  return columnWidth_ > 0 ? 0 : std::max(contentWidth_ - width_, 0);
}

void ListState::SetOffset(int pixels) {
  pixels = std::clamp(pixels, 0, LastOffset());
  if (pixels == offset_) return;
  offset_ = pixels;
  Changed();
}

void ListState::SetVerticalBar(bool allowed) {
  verticalBarAllowed_ = allowed;
  Layout();
  Changed();
}

void ListState::Link(ListState* other) {
  if (linked_) linked_->linked_ = nullptr;
  linked_ = other;
  if (!other) return;
  if (other->linked_) other->linked_->linked_ = nullptr;
  other->linked_ = this;
  other->SetTop(top_);
}

void ListState::SetWindow(int width, int height, int barSize) {
  if (width == outerWidth_ && height == outerHeight_ && barSize == barSize_) return;
  outerWidth_ = width;
  outerHeight_ = height;
  barSize_ = barSize;
  Layout();
  Changed();
}

int ListState::Columns() const {
  return columnWidth_ > 0 ? std::max(width_ / ColumnWidth(), 1) : 1;
}

Rect ListState::RowRect(int row) const {
  if (row < 0 || row > count_) return {};
  if (columnWidth_ == 0)
    return {-offset_, Pixels(row - top_, rowHeight_), std::max(width_, contentWidth_), rowHeight_};
  const int column = FloorDiv(row - top_, rowsPerColumn_);
  return {Pixels(column, ColumnWidth()), (row - top_ - column * rowsPerColumn_) * rowHeight_, ColumnWidth(),
          rowHeight_};
}

int ListState::RowAt(int x, int y) const {
  if (x < 0 || y < 0 || x >= width_ || y >= height_) return -1;
  int row = y / rowHeight_;
  if (columnWidth_ > 0) {
    if (row >= rowsPerColumn_) return -1;
    row += x / ColumnWidth() * rowsPerColumn_;
  }
  row += top_;
  return row < count_ ? row : -1;
}

int ListState::LastVisible() const {
  const int rows = columnWidth_ > 0 ? rowsPerColumn_ * std::max(CeilDiv(width_, ColumnWidth()), 1)
                                    : std::max(CeilDiv(height_, rowHeight_), 1);
  return std::min(top_ + rows, count_) - 1;
}

bool ListState::Visible(int row) const {
  return row >= top_ && row < top_ + rowsPerColumn_ * Columns();
}

// Computes which scroll bars are needed and what remains for the rows. Each bar takes room and may so make
// the other one necessary; a bar that was found necessary is kept, so the loop ends. A visible cursor stays
// visible.
void ListState::Layout() {
  const bool cursorWasVisible = Visible(cursor_);
  width_ = outerWidth_;
  height_ = outerHeight_;
  horizontalBar_ = verticalBar_ = false;
  const auto fit = [&] { rowsPerColumn_ = std::max(height_ / rowHeight_, 1); };
  fit();
  for (int pass = 0; pass < 2; ++pass) {
    const bool wide = columnWidth_ > 0 ? CeilDiv(count_, rowsPerColumn_) > Columns() : contentWidth_ > width_;
    if (wide && !horizontalBar_) {
      horizontalBar_ = true;
      height_ = std::max(height_ - barSize_, 0);
      fit();
    }
    const bool high = columnWidth_ == 0 && verticalBarAllowed_ && count_ > rowsPerColumn_;
    if (high && !verticalBar_) {
      verticalBar_ = true;
      width_ = std::max(width_ - barSize_, 0);
    }
  }
  offset_ = std::clamp(offset_, 0, LastOffset());
  top_ = std::clamp(top_, 0, LastTop());
  if (columnWidth_ > 0) top_ -= top_ % rowsPerColumn_;
  if (cursorWasVisible && !Visible(cursor_)) Reveal(cursor_);
  if (linked_ && linked_->top_ != top_) linked_->SetTop(top_);
}

void CursorSelection::Set(int first, int last, bool on) {
  if (on) {
    chosen_ = true;
    list_.SetCursor(last);
  } else if (std::min(first, last) <= list_.Cursor() && list_.Cursor() <= std::max(first, last)) {
    chosen_ = false;
  }
}

void VisitRow(ListState& list, RowSelection& selection, SelectMode mode, int row, RowVisit visit) {
  const int before = list.Cursor();
  const auto select = [&](int first, int last, bool on) {
    selection.Set(first, last, on);
    list.RowsChanged(std::min(first, last), std::max(first, last));
  };
  const auto clear = [&] {
    if (selection.SelectedCount() == 1 && selection.Has(before)) return select(before, before, false);
    if (selection.SelectedCount() > 0) select(0, list.Count() - 1, false);
  };
  list.SetCursor(row);
  row = list.Cursor();
  if (list.Count() == 0) return;
  if (mode == SelectMode::Toggle) {
    if (visit.click) select(row, row, !selection.Has(row));
  } else if (mode == SelectMode::Single) {
    select(row, row, true);
  } else if (visit.shift) {
    if (!visit.control) clear();
    select(list.Anchor(), row, true);
  } else if (!visit.control) {
    clear();
    select(row, row, true);
    list.SetAnchor(row);
  } else if (visit.click) {
    select(row, row, !selection.Has(row));
    list.SetAnchor(row);
  }
}

void ToggleCursorRow(ListState& list, RowSelection& selection, SelectMode mode, bool control) {
  const int row = list.Cursor();
  if (list.Count() == 0) return;
  if (mode == SelectMode::Toggle || (mode == SelectMode::Extended && control)) {
    selection.Set(row, row, !selection.Has(row));
    list.SetAnchor(row);
    list.RowsChanged(row, row);
  } else {
    VisitRow(list, selection, mode, row, {});
  }
}
