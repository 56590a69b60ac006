#include "tools/sync/sync_row.h"

#include "foundation/text/file_date.h"
#include "foundation/text/path_text.h"

namespace tools {

namespace {

using enum Direction;

Direction Reversed(Direction direction) {
  return direction == ToRight ? ToLeft : direction == ToLeft ? ToRight : direction;
}

int KindOf(const SyncRow& row) {
  const Direction direction = row.direction == None ? row.proposed : row.direction;
  if (direction != None) return direction == ToRight ? kToRight : kToLeft;
  if (!row.IsPair()) return row.has[kLeft] ? kToRight : kToLeft;
  if (row.state == ContentState::NotCompared) return kEqual | kUnequal;
  return row.state == ContentState::Equal || row.state == ContentState::EqualAsText ? kEqual : kUnequal;
}

Direction AfterClick(const SyncRow& row, bool asymmetric) {
  if (row.proposed == None) {
    if (!row.IsPair() || row.state == ContentState::Equal) return row.direction;
    return row.direction == None ? ToRight : row.direction == ToRight ? ToLeft : None;
  }
  if (row.direction == None) return row.proposed;
  return row.direction == ToLeft && row.MayBeDeleted(asymmetric) ? DeleteRight : None;
}

}  // namespace

int SyncFile::CompareTime(const SyncFile& other) const {
  if (exactTime && other.exactTime)
    return CompareFileDates({time, exactTime}, {other.time, other.exactTime}, false, 0);
  return time < other.time ? -1 : time > other.time;
}

SyncSymbol SymbolOf(const SyncRow& row) {
  constexpr SyncSymbol kOfDirections[] = {SyncSymbol::Undecided, SyncSymbol::ToRight, SyncSymbol::ToLeft,
                                          SyncSymbol::Delete};
  constexpr SyncSymbol kOfStates[] = {SyncSymbol::Equal, SyncSymbol::Question, SyncSymbol::Unequal,
                                      SyncSymbol::Unequal, SyncSymbol::EqualAsText};
  if (row.direction != None || row.proposed != None) return kOfDirections[static_cast<int>(row.direction)];
  return row.IsPair() ? kOfStates[static_cast<int>(row.state)] : SyncSymbol::None;
}

std::vector<int> VisibleRows(std::span<const SyncRow> rows, int shown) {
  std::vector<int> visible;
  for (int i = 0, heading = -1; i < std::ssize(rows); ++i) {
    if (rows[i].IsHeading()) {
      heading = i;
    } else if ((shown & KindOf(rows[i])) && (shown & (rows[i].IsPair() ? kPairs : kSingles))) {
      if (heading >= 0) visible.push_back(heading);
      heading = -1;
      visible.push_back(i);
    }
  }
  return visible;
}

Direction DirectionAfter(RowAction action, const SyncRow& row, bool asymmetric) {
  const bool differs = row.proposed != None || row.state != ContentState::Equal;
  const auto from = [&](Side side) {
    return !differs ? row.direction : row.has[side] ? AwayFrom(side) : None;
  };
  switch (action) {
    case RowAction::Click:
      return AfterClick(row, asymmetric);
    case RowAction::DoubleClick:
      return row.proposed == None ? row.direction : row.IsPair() ? Reversed(row.proposed) : row.proposed;
    case RowAction::Toggle:
      if (row.proposed == None) return AfterClick(row, asymmetric);
      return row.direction == row.proposed ? None : row.proposed;
    case RowAction::Default:
      return row.proposed == None ? row.direction : row.proposed;
    case RowAction::Unselect:
      return None;
    case RowAction::ToRight:
      return from(kLeft);
    case RowAction::ToLeft:
      return from(kRight);
    case RowAction::Reverse:
      return row.IsPair() ? Reversed(row.direction) : row.direction;
  }
  return row.direction;
}

bool LoseFile(SyncRow& row, Side side, bool asymmetric) {
  if (!row.IsPair()) return false;
  row.has[side] = false;
  row.existingLength = FolderOf(row.files[side].name).size();
  row.state = ContentState::Equal;
  row.proposed = AwayFrom(Other(side));
  row.direction = row.MayBeDeleted(asymmetric) ? DeleteRight : row.proposed;
  return true;
}

}  // namespace tools
