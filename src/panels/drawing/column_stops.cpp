#include "panels/drawing/column_stops.h"

#include <algorithm>

namespace {

constexpr int kLeastExtAndSize = 13;  // characters: "jpg 1,234,567"
constexpr int kLeastName = 11;        // the same, with the icon
constexpr int kTimeInDate = 6;        // of the 16 characters of "2026-12-27 16:47"
constexpr int kGap = 5;               // between the border of a header section and the text below it
constexpr int kSizeChars = 7;         // the size section begins so many characters before the stop

// Where the names end in a narrow window, whatever the font: some 18 letters with the icon.
int LeastNameEnd(int charWidth) {
  return std::max(18 * charWidth, 130);
}

}  // namespace

ColumnStops DefaultStops(int charWidth, int extAndSize, int dateWidth) {
  ColumnStops stops;
  stops.ext = LeastNameEnd(charWidth);
  stops.sizeEnd = stops.ext + extAndSize + 2 * kGap;
  stops.dateStart = stops.sizeEnd + 2 * kGap;  // so that sizes end where their caption does
  stops.attrStart = stops.dateStart + dateWidth + 2 * charWidth;
  stops.commentStart = stops.sizeEnd + 6 * charWidth;
  stops.window = 2 * (stops.attrStart + 7 * charWidth);
  return stops;
}

ColumnStops AdjustStops(ColumnStops stops, int charWidth, int window) {
  // A narrow panel keeps its names; attributes and date then run off its right edge.
  constexpr int kSizeLetters = 10;
  const int nameEnd = stops.ext >= 0 ? stops.ext : stops.sizeEnd - kSizeLetters * charWidth;
  const int spare = nameEnd - LeastNameEnd(charWidth);
  const int by = std::max((window - stops.window) / 2, -std::max(spare, 0));
  if (stops.ext >= 0) stops.ext += by;
  stops.sizeEnd += by;
  stops.dateStart += by;
  stops.attrStart += by;
  stops.window += 2 * by;
  return stops;
}

ColumnStops CommentStops(ColumnStops stops) {
  const int by = stops.commentStart - stops.sizeEnd;
  if (stops.ext >= 0) stops.ext = std::max(stops.ext + by, 0);
  stops.sizeEnd = stops.dateStart = stops.attrStart = stops.commentStart;
  return stops;
}

ColumnStops StopsForWidth(ColumnStops stops, int charWidth, int width, int namesEnd) {
  if (stops.ext < 0) return stops;
  const int dateEnd = stops.attrStart - 2 * charWidth, time = (dateEnd - stops.dateStart) * kTimeInDate / 16;
  int missing = dateEnd - width;
  const auto take = [&missing](int room) {
    const int taken = std::clamp(missing, 0, std::max(room, 0));
    missing -= taken;
    return taken;
  };
  int by = take(stops.sizeEnd - stops.ext - kLeastExtAndSize * charWidth);
  int fromNames = take(stops.ext - namesEnd);
  if (missing > 0) missing -= time;
  fromNames += take(stops.ext - fromNames - kLeastName * charWidth);
  stops.ext -= fromNames;
  by += fromNames;
  for (int ColumnStops::*stop : {&ColumnStops::sizeEnd, &ColumnStops::dateStart, &ColumnStops::attrStart})
    stops.*stop -= by;
  return stops;
}

ColumnStops StopsForNames(ColumnStops stops, int charWidth, int namesEnd, int extAndSize) {
  const int spare = stops.sizeEnd - stops.ext - std::max(extAndSize, kLeastExtAndSize * charWidth);
  if (stops.ext >= 0) stops.ext += std::clamp(namesEnd - stops.ext, 0, std::max(spare, 0));
  return stops;
}

std::vector<int> HeaderWidths(const ColumnStops& stops, bool comments, int charWidth, int width) {
  const ColumnStops shown = comments ? CommentStops(stops) : stops;
  const int size = comments ? shown.commentStart - kGap : shown.sizeEnd - kSizeChars * charWidth;
  const int name = shown.ext >= 0 ? std::clamp(shown.ext - kGap, 0, std::max(size, 0)) : size;
  if (comments) return {name, size - name, std::max(width - size, 0), 0, 0};
  const int date = shown.dateStart - kGap, attributes = shown.attrStart - kGap;
  return {name, size - name, date - size, attributes - date, std::max(width - attributes, 0)};
}

ColumnStops StopsFromHeader(ColumnStops stops, bool comments, int charWidth, const std::vector<int>& widths) {
  const int size = widths[0] + widths[1];
  if (comments) {
    stops.commentStart = size + kGap;
    return stops;
  }
  if (stops.ext >= 0) stops.ext = widths[0] + kGap;
  stops.sizeEnd = size + kSizeChars * charWidth;
  stops.dateStart = size + widths[2] + kGap;
  stops.attrStart = stops.dateStart + widths[3];
  return stops;
}
