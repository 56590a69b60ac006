// What goes where on paper. All lengths are tenths of a millimetre, from the upper left corner of the sheet.
#pragma once

#include <climits>
#include <functional>
#include <stop_token>

#include "foundation/controls/rect.h"
#include "viewer/line_layout.h"

namespace viewer {

constexpr int kUnitsPerInch = 254;

struct Margins {
  int left = 200, top = 200, right = 200, bottom = 200;
};
struct MarginKey {
  const char* key;
  int Margins::*margin;
};
constexpr MarginKey kMarginKeys[] = {{"LeftMargin", &Margins::left},
                                     {"RightMargin", &Margins::right},
                                     {"TopMargin", &Margins::top},
                                     {"BottomMargin", &Margins::bottom}};
Margins ReadMargins();  // the viewer's

struct PaperMetrics {
  int width = 0, height = 0;
  Rect printable = {};
};
// What the margins leave of the printable area: maybe a rectangle without width or height.
Rect PageArea(const PaperMetrics& paper, const Margins& margins);

struct PageRange {
  int first = 1, last = INT_MAX;
};

// Gives each line of that part of the contents its page and row, until `place` returns false or the last page
// of the range is full. Lines on pages before the range are not given.
void Paginate(LineLayout& layout, Range part, int linesPerPage, PageRange pages,
              const std::function<bool(const Line& line, int page, int row)>& place,
              const std::stop_token& stop);

}  // namespace viewer
