// Computes where the tabs of a strip stand.
#pragma once

#include <vector>

#include "foundation/controls/rect.h"

enum class TabFit {
  OneRow,  // may be wider than the strip, which then scrolls
  SameWidth,
  SeveralRows,
};
// `widths`: of the tabs' texts with their margins.
std::vector<Rect> ArrangeTabs(const std::vector<int>& widths, int stripWidth, int rowHeight, TabFit fit);
int TabAt(const std::vector<Rect>& tabs, int x, int y);  // -1: none
