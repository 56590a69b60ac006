// Where the buttons of a bar stand. They lie side by side in one strip; what does not fit goes into a second
// row.
#pragma once

#include <vector>

#include "foundation/controls/rect.h"

class BarLayout {
 public:
  BarLayout() = default;
  BarLayout(const std::vector<bool>& isButton, int size);  // the others are separators
  void SetWidth(int width);

  int Count() const { return static_cast<int>(edges_.size()) - 1; }
  int Rows() const { return firstRow_ < edges_.back() ? 2 : 1; }
  int FirstRowWidth() const { return firstRow_; }
  int StripWidth() const;

  Rect InStrip(int index) const;
  Rect Cell(int index) const;
  int EntryAt(int x, int y) const;         // -1: none
  int InsertionIndex(int x, int y) const;  // before the entry there, or behind it from its middle on

 private:
  std::vector<int> edges_ = {0};  // where each entry begins, and where the last one ends
  int size_ = 0, firstRow_ = 0;
};
