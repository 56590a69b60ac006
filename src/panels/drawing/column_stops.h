// Where the columns of the full view begin and end, in pixels from the left edge of the list. Both panels
// share these stops, which fit one width of the main window; AdjustStops fits them to another one.
#pragma once

#include <vector>

struct ColumnStops {
  int ext = -1;  // -1: the extension follows the name
  int sizeEnd = 0;
  int dateStart = 0;
  int attrStart = 0;
  int commentStart = 0;
  int window = 0;  // the width of the main window for which they hold
  bool operator==(const ColumnStops&) const = default;
};

// Stops that fill a panel, for text of these widths. `charWidth`: an average letter of the list's font;
// `extAndSize`: a long extension and a big size; `dateWidth`: a date with its time.
ColumnStops DefaultStops(int charWidth, int extAndSize, int dateWidth);
// For a window of another width: all stops but the comments' move by half the difference.
ColumnStops AdjustStops(ColumnStops stops, int charWidth, int window);
// For the comments view, where the comments take the place of size, date and attributes.
ColumnStops CommentStops(ColumnStops stops);
// For a list so narrow that the date would be cut. Takes the room from the gap between extension and size,
// then what the widest name, which ends at `namesEnd`, does not need. Then the time of day goes, and only for
// the date itself are names cut.
ColumnStops StopsForWidth(ColumnStops stops, int charWidth, int width, int namesEnd);
// Gives names that would be cut the room that this list's extensions and sizes leave.
ColumnStops StopsForNames(ColumnStops stops, int charWidth, int namesEnd, int extAndSize);

// The widths of the header's sections: name, extension, size, date, attributes; with `comments` the third one
// is the comments'. StopsFromHeader gives the stops after the user has dragged a border.
std::vector<int> HeaderWidths(const ColumnStops& stops, bool comments, int charWidth, int width);
ColumnStops StopsFromHeader(ColumnStops stops, bool comments, int charWidth, const std::vector<int>& widths);
