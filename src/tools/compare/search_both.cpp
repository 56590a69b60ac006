#include "tools/compare/search_both.h"

#include <atomic>
#include <future>

namespace tools {

namespace {

std::int64_t Offset(const Comparison& comparison, Side side, int row) {
  return static_cast<std::int64_t>(comparison.RowToOffset(side, row));
}

// The search in one file. It gives up once it is beyond the row in which the other one has its hit.
struct OneSide {
  Side side;
  Scan scan;
  std::optional<TextHit> hit = {};
  std::atomic<int> row = -1;

  void Search(const Comparison& comparison, const TextPattern& pattern, std::int64_t from, bool backwards,
              const OneSide& other) {
    std::optional<std::uint64_t> searched;  // where the last block began, or ended on the way back
    const auto read = [&](std::uint64_t position, char* to, std::size_t count) {
      if (count > 2)
        searched = backwards ? position + count : position;  // not the look at the byte-order mark
      return comparison.Read(side, position, to, count, scan);
    };
    const auto stop = [&] {
      const int rival = other.row;
      if (scan.BrokeOff() || rival < 0 || !searched) return scan.BrokeOff();
      return backwards ? *searched < comparison.RowToOffset(side, rival)
                       : *searched > comparison.RowToOffset(side, rival + 1);
    };
    if (!backwards)
      hit = ContentSearch().Find(pattern, read, from + 1, stop);
    else if (from > 0)
      hit = ContentSearch().FindBack(pattern, read, comparison.Size(side), from - 1, stop);
    if (hit) row = comparison.OffsetToRow(side, hit->at);
  }
};

}  // namespace

SearchPlace SearchPlace::InView(const Comparison& comparison, int top, int below, bool backwards) {
  SearchPlace place;
  for (const Side side : kSides)
    place.position[side] = backwards ? Offset(comparison, side, below) : Offset(comparison, side, top) - 1;
  return place;
}

bool SearchPlace::Visible(const Comparison& comparison, int top, int below) const {
  if (row >= 0) return row >= top && row <= below;
  const auto inView = [&](Side side) {
    return position[side] + 1 >= Offset(comparison, side, top) &&
           position[side] <= Offset(comparison, side, below);
  };
  return inView(kLeft) || inView(kRight);
}

SearchPlace SearchBothFiles(const Comparison& comparison, const TextPattern& pattern, const SearchPlace& from,
                            bool backwards, Scan& scan) {
  OneSide left{kLeft, scan}, right{kRight, scan};
  auto beside = std::async(
      std::launch::async, [&] { right.Search(comparison, pattern, from.position[kRight], backwards, left); });
  left.Search(comparison, pattern, from.position[kLeft], backwards, right);
  beside.get();
  scan.readError = left.scan.readError || right.scan.readError;

  SearchPlace found;
  found.row = backwards || !left.hit || !right.hit ? std::max<int>(left.row, right.row)
                                                   : std::min<int>(left.row, right.row);
  if (found.row < 0) return found;
  for (const OneSide* each : {&left, &right}) {
    const Side side = each->side;
    if (each->row == found.row) found.marks[side] = each->hit;
    found.position[side] = found.marks[side] ? static_cast<std::int64_t>(each->hit->at)
                           : backwards       ? Offset(comparison, side, found.row)
                                             : Offset(comparison, side, found.row + 1) - 1;
  }
  return found;
}

}  // namespace tools
