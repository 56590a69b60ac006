#include "mainwin/buttonbar/bar_layout.h"

#include <algorithm>

BarLayout::BarLayout(const std::vector<bool>& isButton, int size) : size_(size) {
  for (const bool button : isButton) edges_.push_back(edges_.back() + (button ? size : size / 3));
  firstRow_ = edges_.back();
}

void BarLayout::SetWidth(int width) {
  const auto behind = std::ranges::upper_bound(edges_, std::max(width, size_));
  firstRow_ = *(behind - 1);
}

int BarLayout::StripWidth() const {
  return (edges_.back() + 1 + 7) / 8 * 8;
}

Rect BarLayout::InStrip(int index) const {
  return {edges_[index], 0, edges_[index + 1] - edges_[index], size_};
}

Rect BarLayout::Cell(int index) const {
  const Rect cell = InStrip(index);
  return cell.x < firstRow_ ? cell : Rect{cell.x - firstRow_, size_, cell.width, size_};
}

int BarLayout::EntryAt(int x, int y) const {
  if (x < 0 || y < 0 || y >= Rows() * size_ || (y < size_ && x >= firstRow_)) return -1;
  const int index =
      static_cast<int>(std::ranges::upper_bound(edges_, y < size_ ? x : x + firstRow_) - edges_.begin()) - 1;
  return index < Count() ? index : -1;
}

int BarLayout::InsertionIndex(int x, int y) const {
  const int index = EntryAt(x, y);
  if (index >= 0) return index + (x - Cell(index).x >= Cell(index).width / 2);
  return y < size_ ? static_cast<int>(std::ranges::lower_bound(edges_, firstRow_) - edges_.begin()) : Count();
}
