#include "viewer/print/pages.h"

#include <algorithm>

#include "foundation/settings.h"
#include "viewer/options.h"

namespace viewer {

Margins ReadMargins() {
  constexpr int kWidest = 100'000;
  Margins margins;
  for (const auto& [key, margin] : kMarginKeys)
    margins.*margin = std::clamp(MainSettings().GetInt(kSection, key, margins.*margin), 0, kWidest);
  return margins;
}

Rect PageArea(const PaperMetrics& paper, const Margins& margins) {
  const Rect& printable = paper.printable;
  const int x = std::max(margins.left, printable.x), y = std::max(margins.top, printable.y);
  const int width = std::min(paper.width - margins.left - margins.right, printable.x + printable.width - x);
  const int height =
      std::min(paper.height - margins.top - margins.bottom, printable.y + printable.height - y);
  return {x, y, std::max(width, 0), std::max(height, 0)};
}

void Paginate(LineLayout& layout, Range part, int linesPerPage, PageRange pages,
              const std::function<bool(const Line& line, int page, int row)>& place,
              const std::stop_token& stop) {
  for (std::int64_t count = 0; !part.Empty() && !stop.stop_requested(); ++count) {
    Line line = layout.LineAt(part.begin);
    const std::int64_t page = count / linesPerPage + 1;
    if (line.next <= line.start || page > pages.last) return;
    if (line.End() > part.end) line.bytes.resize(part.end - line.start);
    if (page >= pages.first && !place(line, static_cast<int>(page), static_cast<int>(count % linesPerPage)))
      return;
    part.begin = line.next;
  }
}

}  // namespace viewer
