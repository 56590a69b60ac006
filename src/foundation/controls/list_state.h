// What a list is about, without its window: rows, cursor, top row, selection and the arithmetic of geometry.
// The list control (foundation/ui/controls/list_control.h) draws it and turns input into calls.
#pragma once

#include <functional>
#include <vector>

#include "foundation/controls/rect.h"

// Which rows are selected. Panels answer from the marks on their items, all other lists from RowBits.
class RowSelection {
 public:
  virtual ~RowSelection() = default;
  virtual bool Has(int row) const = 0;
  virtual void Set(int first, int last, bool on) = 0;  // both included, in either order, clipped to the list
  virtual int SelectedCount() const = 0;
};

// One bit per row, and none at all before something is selected. New rows are never selected.
class RowBits : public RowSelection {
 public:
  bool Has(int row) const override;
  void Set(int first, int last, bool on) override;
  int SelectedCount() const override { return selected_; }

  void Resize(int rows);
  void Insert(int at, int rows);
  void Remove(int at, int rows);

 private:
  std::vector<bool> bits_;  // empty while nothing is selected
  int rows_ = 0;
  int selected_ = 0;
};

// How a list selects. Toggle: a click or Space toggles a row, the cursor moves freely. Single: at most one
// row, the one under the cursor. Extended: a click or an arrow key selects that row alone, Ctrl+click
// toggles, and Shift extends the selection from the row where it began.
enum class SelectMode { Toggle, Single, Extended };

// Where a key leads the cursor. Left and Right are the columns of a list with several columns.
enum class ListMove { Up, Down, Left, Right, PageUp, PageDown, Home, End };

// Rows of one height, either in one column that scrolls down (and sideways when its content is wider than the
// window), or flowing from top to bottom into as many columns as needed, which scroll sideways. It works
// without a window; one that shows it tells its size with SetWindow and hears of changes through `changed`.
class ListState {
 public:
  ListState() = default;
  ListState(const ListState&) = delete;  // a window may be looking at this one
  ListState& operator=(const ListState&) = delete;
  ~ListState();

  // Called after every change that can be seen. The rows from first to last (none when last < first) look
  // different now; what moved follows from cursor, top row and offset themselves.
  std::function<void(int first, int last)> changed;
  void RowsChanged(int first, int last) const;  // for the owner: their content or selection is another one
  void AllChanged() const { RowsChanged(0, count_ - 1); }

  int Count() const { return count_; }
  void SetCount(int rows);            // new content: cursor and top row keep their numbers, clamped
  void InsertRows(int at, int rows);  // cursor and top row stay on their entries
  void RemoveRows(int at, int rows);

  int Cursor() const { return cursor_; }  // 0 in an empty list
  void SetCursor(int row);                // and scrolls it fully into view
  void SetCursorPartly(int row);          // a row of which a part is visible stays where it is
  int Target(ListMove move) const;        // the row to which a key leads

  int Anchor() const { return anchor_; }  // where a selection with Shift begins
  void SetAnchor(int row) { anchor_ = row; }

  int Top() const { return top_; }
  void SetTop(int row);
  int LastTop() const;  // the highest top row
  void Reveal(int row);

  int RowHeight() const { return rowHeight_; }
  void SetRowHeight(int pixels);
  int ColumnWidth() const;                // as drawn: never wider than the window; 0 = one column
  void SetColumnWidth(int pixels);        // several columns of this width; 0 = one column
  void SetContentWidth(int pixels);       // one column: what it needs, for scrolling sideways
  int Offset() const { return offset_; }  // one column: pixels scrolled sideways
  int LastOffset() const;
  void SetOffset(int pixels);
  void SetVerticalBar(bool allowed);  // one column: false when another list's bar scrolls this one
  void Link(ListState* other);        // both have one top row from now on

  // The size with scroll bars, and how thick these are. Which of them are needed is computed here.
  void SetWindow(int width, int height, int barSize);
  bool HorizontalBar() const { return horizontalBar_; }
  bool VerticalBar() const { return verticalBar_; }
  int Width() const { return width_; }  // without bars
  int Height() const { return height_; }
  int RowsPerColumn() const { return rowsPerColumn_; }  // those fully visible, at least 1
  int Columns() const;                                  // those fully visible, at least 1

  // The row after the last one has a rectangle, too; other rows outside of the list have an empty one.
  Rect RowRect(int row) const;
  int RowAt(int x, int y) const;  // -1 where there is none
  int LastVisible() const;        // partly visible ones included; -1 in an empty list

 private:
  void Layout();
  void Changed() const { RowsChanged(0, -1); }
  int OwnLastTop() const;
  bool Visible(int row) const;

  int count_ = 0, cursor_ = 0, anchor_ = 0, top_ = 0, offset_ = 0;
  int rowHeight_ = 16, columnWidth_ = 0, contentWidth_ = 0;
  int outerWidth_ = 0, outerHeight_ = 0, barSize_ = 0;
  int width_ = 0, height_ = 0, rowsPerColumn_ = 1;
  bool horizontalBar_ = false, verticalBar_ = false, verticalBarAllowed_ = true;
  ListState* linked_ = nullptr;
};

// The selection of a list in which it follows the cursor: the row under it, or none at first.
class CursorSelection : public RowSelection {
 public:
  explicit CursorSelection(ListState& list) : list_(list) {}
  bool Has(int row) const override { return chosen_ && row == list_.Cursor() && row < list_.Count(); }
  void Set(int first, int last, bool on) override;  // selecting a row moves the cursor to it
  int SelectedCount() const override { return chosen_ && list_.Count() > 0; }

 private:
  ListState& list_;
  bool chosen_ = false;
};

// How the user came to a row: by a click or by a key that moves the cursor, with these modifiers held.
struct RowVisit {
  bool click = false, shift = false, control = false;
};
void VisitRow(ListState& list, RowSelection& selection, SelectMode mode, int row, RowVisit visit);
// Space, or Ctrl+Space in an extended selection.
void ToggleCursorRow(ListState& list, RowSelection& selection, SelectMode mode, bool control);
