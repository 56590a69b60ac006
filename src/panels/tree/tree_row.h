// The lines and the box beside a row of a tree. FolderTree says which a row has; panels/ui/tree_lines.h draws
// them.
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

// Each level is as wide as a row is high. Icon and name begin one level further than the lines.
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
