// Where the lines and the box of a tree's row stand. The tree's model says what belongs to a row, the panel
// and the tree chooser draw it (panels/ui/tree_lines.h).
#pragma once

#include <algorithm>
#include <cstdint>

constexpr int kTreeLevels = 64;  // deeper ones are drawn without lines

struct TreeRow {
  int depth = 0;            // -1: the root
  std::uint64_t lines = 0;  // bit d: a later entry of level d follows
  bool expanded = false;    // its subfolders stand below it
  bool hidden = false;      // it has subfolders that are not shown
  bool HasLine(int level) const { return level >= 0 && level < kTreeLevels && lines >> level & 1; }
  bool HasBox() const { return expanded || hidden; }
};

// All in units of the row height: icon and name of a row are indented by one more than its depth.
constexpr int TreeIndent(int depth, int rowHeight) {
  return (depth + 1) * rowHeight;
}
constexpr int TreeLineX(int level, int rowHeight) {
  return level * rowHeight + rowHeight / 2;
}
constexpr int TreeBoxHalf(int rowHeight) {
  return std::min(6, rowHeight / 3);
}
constexpr bool OnTreeBox(const TreeRow& row, int rowHeight, int x) {
  const int distance = x - TreeLineX(row.depth, rowHeight);
  return row.depth >= 0 && row.HasBox() && std::max(distance, -distance) < TreeBoxHalf(rowHeight);
}
