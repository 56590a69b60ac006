#include "panels/tabs/tab_layout.h"

#include <algorithm>

std::vector<Rect> ArrangeTabs(const std::vector<int>& widths, int stripWidth, int rowHeight, TabFit fit) {
  constexpr int kMargin = 5;
  const int share = (stripWidth - kMargin) / std::max<int>(widths.size(), 1);
  std::vector<Rect> tabs;
  int x = 0, y = 0;
  for (const int wanted : widths) {
    const int width =
        fit == TabFit::SameWidth && share > 0 ? share : std::min(wanted, std::max(stripWidth, 1));
    if (fit == TabFit::SeveralRows && x > 0 && x + width > stripWidth) {
      x = 0;
      y += rowHeight;
    }
    tabs.push_back({x, y, width, rowHeight});
    x += width;
  }
  return tabs;
}

int TabAt(const std::vector<Rect>& tabs, int x, int y) {
  const auto found = std::ranges::find_if(
      tabs, [&](const Rect& tab) { return x >= tab.x && x < tab.Right() && y >= tab.y && y < tab.Bottom(); });
  return found == tabs.end() ? -1 : static_cast<int>(found - tabs.begin());
}
