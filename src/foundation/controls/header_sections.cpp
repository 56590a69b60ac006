#include "foundation/controls/header_sections.h"

#include <algorithm>
#include <cstdlib>

int HeaderSectionAt(const std::vector<int>& widths, int x) {
  int left = 0;
  for (std::size_t i = 0; i < widths.size(); ++i) {
    const int right = left + widths[i];
    if (x >= left + kHeaderMargin && x <= right - kHeaderMargin) return static_cast<int>(i);
    left = right;
  }
  return -1;
}

// The borders of sections without width lie at one place. The last of them is meant, so that it can be pulled
// open.
int HeaderBorderAt(const std::vector<int>& widths, int x) {
  int found = -1, right = 0;
  for (std::size_t i = 0; i < widths.size(); ++i) {
    right += widths[i];
    if (std::abs(x - right) < kHeaderMargin) found = static_cast<int>(i);
  }
  return found;
}

std::vector<int> ResizeSection(std::vector<int> widths, int section, int by) {
  widths[section] = std::max(widths[section] + by, 0);
  return widths;
}
