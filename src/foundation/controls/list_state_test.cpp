#include "foundation/controls/list_state.h"

#include <gtest/gtest.h>

#include <string>

namespace {

constexpr int kBar = 15;

TEST(RowBits, KeepsItsTotalAndNeverSelectsNewRows) {
  RowBits bits;
  bits.Resize(100000);
  EXPECT_EQ(bits.SelectedCount(), 0);
  bits.Set(70005, 70000, true);  // upwards, and beyond 16 bits
  EXPECT_EQ(bits.SelectedCount(), 6);
  EXPECT_FALSE(bits.Has(69999));
  EXPECT_TRUE(bits.Has(70000));
  bits.Set(99998, 200000, true);  // clipped to the list
  EXPECT_EQ(bits.SelectedCount(), 8);

  bits.Insert(70003, 2);
  EXPECT_TRUE(bits.Has(70002));
  EXPECT_FALSE(bits.Has(70003));
  EXPECT_TRUE(bits.Has(70007));
  bits.Remove(70002, 3);
  EXPECT_EQ(bits.SelectedCount(), 7);
  EXPECT_TRUE(bits.Has(70002));

  bits.Resize(70001);
  bits.Resize(100000);
  EXPECT_EQ(bits.SelectedCount(), 1);
  EXPECT_FALSE(bits.Has(70002));
  bits.Set(0, 99999, false);
  EXPECT_EQ(bits.SelectedCount(), 0);
}

struct Shape {
  int rows, rowHeight, columnWidth, contentWidth, width, height;
};

void Apply(ListState& list, const Shape& shape) {
  list.SetRowHeight(shape.rowHeight);
  list.SetColumnWidth(shape.columnWidth);
  list.SetContentWidth(shape.contentWidth);
  list.SetCount(shape.rows);
  list.SetWindow(shape.width, shape.height, kBar);
}

TEST(ListState, FindsItsBarsAndRows) {
  struct {
    const char* name;
    Shape shape;
    bool horizontal, vertical;
    int rowsPerColumn, columns, lastTop;
  } cases[] = {
      {"fits", {10, 10, 0, 0, 200, 100}, false, false, 10, 1, 0},
      {"too high", {11, 10, 0, 0, 200, 100}, false, true, 10, 1, 1},
      {"too wide, so too high", {10, 10, 0, 201, 200, 100}, true, true, 8, 1, 2},
      {"too high, so too wide", {11, 10, 0, 190, 200, 100}, true, true, 8, 1, 3},
      {"two columns fit", {20, 10, 100, 0, 200, 100}, false, false, 10, 2, 0},
      {"a third column", {21, 10, 100, 0, 200, 100}, true, false, 8, 2, 8},
      {"column wider than the window", {21, 10, 900, 0, 200, 100}, true, false, 8, 1, 16},
      {"no height at all", {5, 10, 0, 0, 200, 0}, false, true, 1, 1, 4},
      {"no height, columns", {5, 10, 100, 0, 200, 3}, true, false, 1, 2, 3},
      {"empty", {0, 10, 100, 0, 200, 100}, false, false, 10, 2, 0},
  };
  for (auto& c : cases) {
    ListState list;
    Apply(list, c.shape);
    EXPECT_EQ(list.HorizontalBar(), c.horizontal) << c.name;
    EXPECT_EQ(list.VerticalBar(), c.vertical) << c.name;
    EXPECT_EQ(list.RowsPerColumn(), c.rowsPerColumn) << c.name;
    EXPECT_EQ(list.Columns(), c.columns) << c.name;
    EXPECT_EQ(list.LastTop(), c.lastTop) << c.name;
  }
}

TEST(ListState, FindsRowsAtPlaces) {
  ListState columns;
  Apply(columns, {100, 10, 80, 0, 200, 119});  // ten rows, nine pixels below them, bar
  struct {
    int x, y, row;
  } cases[] = {
      {0, 0, 20},  {79, 99, 29}, {80, 0, 30},  {199, 0, 40}, {0, 100, -1},
      {5, -1, -1}, {-1, 5, -1},  {200, 5, -1}, {0, 119, -1},
  };
  columns.SetTop(25);  // whole columns only
  EXPECT_EQ(columns.Top(), 20);
  for (auto& c : cases) EXPECT_EQ(columns.RowAt(c.x, c.y), c.row) << c.x << "," << c.y;
  EXPECT_EQ(columns.RowRect(41), (Rect{160, 10, 80, 10}));
  EXPECT_EQ(columns.RowRect(19), (Rect{-80, 90, 80, 10}));
  EXPECT_EQ(columns.RowRect(101), Rect{});

  ListState one;
  Apply(one, {3, 10, 0, 400, 200, 100});
  one.SetOffset(1000);
  EXPECT_EQ(one.Offset(), 200);
  EXPECT_EQ(one.RowAt(5, 29), 2);
  EXPECT_EQ(one.RowAt(5, 30), -1);
  EXPECT_EQ(one.RowRect(3), (Rect{-200, 30, 400, 10}));  // the empty row after the last one
}

TEST(ListState, KeysLeadTheCursorAndScrollNoMoreThanNeeded) {
  struct {
    int columnWidth, cursor;
    ListMove move;
    int to, top;
  } cases[] = {
      {0, 0, ListMove::Up, 0, 0},         {0, 9, ListMove::Down, 10, 1},
      {0, 0, ListMove::PageDown, 9, 0},   {0, 9, ListMove::PageDown, 18, 9},
      {0, 50, ListMove::PageUp, 41, 41},  {0, 50, ListMove::End, 99, 90},
      {0, 50, ListMove::Right, 50, 41},   {100, 0, ListMove::Right, 10, 0},
      {100, 15, ListMove::Right, 25, 10}, {100, 0, ListMove::PageDown, 19, 0},
      {100, 50, ListMove::End, 99, 80},   {100, 50, ListMove::Left, 40, 40},
  };
  for (auto& c : cases) {
    ListState list;
    Apply(list, {100, 10, c.columnWidth, 0, 200 + kBar, c.columnWidth ? 100 + kBar : 100});
    list.SetCursor(c.cursor);
    list.SetCursor(list.Target(c.move));
    EXPECT_EQ(list.Cursor(), c.to) << c.cursor << " by " << static_cast<int>(c.move);
    EXPECT_EQ(list.Top(), c.top) << c.cursor << " by " << static_cast<int>(c.move);
  }
}

TEST(ListState, PartlyVisibleRowsAreEnoughWhereAskedFor) {
  ListState list;
  Apply(list, {100, 10, 0, 0, 200, 105});
  list.SetCursorPartly(10);
  EXPECT_EQ(list.Top(), 0);
  list.SetCursor(10);
  EXPECT_EQ(list.Top(), 1);
}

TEST(ListState, CursorAndTopStayOnTheirEntries) {
  ListState list;
  Apply(list, {100, 10, 0, 0, 200, 100});
  list.SetTop(40);
  list.SetCursor(45);
  list.InsertRows(0, 7);
  EXPECT_EQ(list.Top(), 47);
  EXPECT_EQ(list.Cursor(), 52);
  list.InsertRows(107, 5);  // behind them
  list.RemoveRows(3, 4);
  EXPECT_EQ(list.Top(), 43);
  EXPECT_EQ(list.Cursor(), 48);
  list.RemoveRows(45, 10);  // the entry itself goes: the next one takes its place
  EXPECT_EQ(list.Cursor(), 45);
  list.RemoveRows(0, 1000);
  EXPECT_EQ(list.Cursor(), 0);
  EXPECT_EQ(list.Top(), 0);
}

TEST(ListState, AVisibleCursorStaysVisibleInAnotherShape) {
  ListState list;
  Apply(list, {100, 10, 0, 0, 200, 200});
  list.SetCursor(19);
  list.SetWindow(200, 50, kBar);
  EXPECT_EQ(list.Top(), 15);

  list.SetWindow(200, 100, kBar);
  list.SetColumnWidth(50);
  list.SetCursor(99);
  list.SetColumnWidth(0);
  EXPECT_GE(list.LastVisible(), 99) << "with one column in place of several";
}

TEST(ListState, LinkedListsHaveOneTopRow) {
  ListState left, right;
  Apply(left, {100, 10, 0, 0, 200, 100});
  Apply(right, {100, 10, 0, 900, 200, 100});  // its horizontal bar takes two rows
  left.Link(&right);
  left.SetTop(1000);
  EXPECT_EQ(left.Top(), 92);
  EXPECT_EQ(right.Top(), 92);
  right.SetTop(5);
  EXPECT_EQ(left.Top(), 5);
}

std::string Selected(const ListState& list, const RowSelection& selection) {
  std::string rows;
  for (int row = 0; row < list.Count(); ++row)
    if (selection.Has(row)) rows += std::to_string(row);
  return rows;
}

TEST(VisitRow, SelectsByTheModeOfTheList) {
  constexpr RowVisit kKey{}, kClick{true}, kShift{false, true}, kShiftClick{true, true},
      kControl{false, false, true}, kControlClick{true, false, true};
  struct {
    SelectMode mode;
    std::vector<std::pair<int, RowVisit>> visits;
    const char* selected;
  } cases[] = {
      {SelectMode::Toggle, {{1, kKey}, {2, kClick}, {4, kClick}, {5, kKey}}, "24"},
      {SelectMode::Toggle, {{2, kClick}, {2, kClick}}, ""},
      {SelectMode::Extended, {{1, kKey}, {3, kKey}}, "3"},
      {SelectMode::Extended, {{3, kClick}, {5, kShiftClick}, {2, kShiftClick}}, "23"},
      {SelectMode::Extended, {{3, kClick}, {5, kControlClick}, {6, kControl}, {7, kShift}}, "567"},
      {SelectMode::Extended, {{3, kClick}, {5, kControlClick}, {3, kControlClick}, {1, kKey}}, "1"},
  };
  for (auto& c : cases) {
    ListState list;
    RowBits bits;
    Apply(list, {9, 10, 0, 0, 200, 100});
    bits.Resize(9);
    for (auto& [row, visit] : c.visits) VisitRow(list, bits, c.mode, row, visit);
    EXPECT_EQ(Selected(list, bits), c.selected);
  }
}

TEST(CursorSelection, IsNoneAtFirstAndFollowsTheCursor) {
  ListState list;
  CursorSelection selection(list);
  Apply(list, {9, 10, 0, 0, 200, 100});
  EXPECT_EQ(selection.SelectedCount(), 0);
  VisitRow(list, selection, SelectMode::Single, 3, {});
  list.SetCursor(5);
  EXPECT_EQ(Selected(list, selection), "5");
  selection.Set(7, 7, true);
  EXPECT_EQ(list.Cursor(), 7);
  selection.Set(0, 8, false);
  EXPECT_EQ(selection.SelectedCount(), 0);
}

}  // namespace
