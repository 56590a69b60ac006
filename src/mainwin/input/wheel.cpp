#include "mainwin/input/wheel.h"

#include <algorithm>

int Wheel::Notches(int delta) {
  constexpr int kNotch = 120;
  rest_ += delta;
  const int notches = rest_ / kNotch;
  rest_ -= notches * kNotch;
  return notches;
}

void Wheel::Turn(ListState& list, int delta, int lines, bool swapped) {
  constexpr int kLinesInsteadOfPages = 3;
  const int notches = Notches(delta);
  if (notches == 0) return;
  const bool pages = (lines == kPages) != swapped;
  if (list.ColumnWidth() > 0)
    return list.SetTop(list.Top() - std::clamp(notches, -1, 1) * list.RowsPerColumn());
  if (pages) return list.SetTop(list.Top() - (notches > 0 ? 1 : -1) * list.RowsPerColumn());
  list.SetTop(list.Top() - notches * (lines == kPages ? kLinesInsteadOfPages : lines));
}
