#include "mainwin/input/wheel.h"

#include <gtest/gtest.h>

TEST(Wheel, ScrollsByNotches) {
  ListState list;
  list.SetRowHeight(10);
  list.SetCount(1000);
  list.SetWindow(100, 200, 0);
  Wheel wheel;
  const struct {
    int delta, lines;
    bool swapped;
    int top;
  } turns[] = {
      {-60, 3, false, 0},
      {-60, 3, false, 3},
      {-360, 3, false, 12},
      {120, 3, false, 9},
      {-120, 3, true, 29},
      {120, 3, true, 9},
      {-120, Wheel::kPages, false, 29},
      {240, 3, false, 23},
      {12000, 3, false, 0},
  };
  for (const auto& turn : turns) {
    wheel.Turn(list, turn.delta, turn.lines, turn.swapped);
    EXPECT_EQ(list.Top(), turn.top);
  }
  list.SetColumnWidth(50);
  wheel.Turn(list, -480, 3, false);
  EXPECT_EQ(list.Top(), list.RowsPerColumn());
}
