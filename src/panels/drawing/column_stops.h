// Where the columns of the full view stand. Both panels share these stops; they are pixels from the left edge
// of the list and belong to one width of the main window.
#pragma once

#include <vector>

struct ColumnStops {
  int ext = -1;  // -1: the extension follows the name
  int sizeEnd = 0;
  int dateStart = 0;
  int attrStart = 0;
  int commentStart = 0;
  int window = 0;  // the width that they were made for
  bool operator==(const ColumnStops&) const = default;
};

// `charWidth`: of an average letter in the list's font; `extAndSize`: of a long extension and a big
// size; `dateWidth`: of a date with its time. They fill a panel half as wide as `window`.
ColumnStops DefaultStops(int charWidth, int extAndSize, int dateWidth);
// Half of what the window gained goes to every stop but the comments'.
ColumnStops AdjustStops(ColumnStops stops, int window);
// The comments take the place of size, date and attributes, further right.
ColumnStops CommentStops(ColumnStops stops);

// The sections of the header: name, extension, size, date, attributes. In comments view the comments take the
// place of the last three.
std::vector<int> HeaderWidths(const ColumnStops& stops, bool comments, int charWidth, int width);
ColumnStops StopsFromHeader(ColumnStops stops, bool comments, int charWidth, const std::vector<int>& widths);
