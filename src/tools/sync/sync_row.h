// The rows of a comparison of two trees, and the ways in which the user changes and filters them.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "panels/model/file_item.h"
#include "panels/model/side.h"

namespace tools {

struct SyncFile {
  std::string name = {};  // below the base, as its own side spells it
  std::int64_t size = kSizeUnknown, locator = 0;
  DosTime time = kNoDate;
  FileTime exactTime = 0;  // 0: the side keeps local times only
  std::string linkText = {};
  bool link = false, dateOnly = false;
  bool roughTime = false;    // it may have lost up to two seconds, as on FAT
  bool isOtherSide = false;  // the archive that is being synchronised, or a link to the other base

  // Two looks at one place.
  bool LooksLike(const SyncFile& other) const {
    return size == other.size && CompareTime(other) == 0 && link == other.link && linkText == other.linkText;
  }
  // It is older or shorter than before: what it was to replace may be worth more.
  bool IsLessThan(const SyncFile& before) const { return size < before.size || CompareTime(before) < 0; }

  void SetTime(FileTime exact) {
    time = FileTimeToPacked(exact);
    exactTime = exact;
  }

 private:
  int CompareTime(const SyncFile& other) const;
};

enum class Direction : std::uint8_t { None, ToRight, ToLeft, DeleteRight };
constexpr Direction AwayFrom(Side side) {
  return side == kLeft ? Direction::ToRight : Direction::ToLeft;
}

// Of a pair whose dates say nothing.
enum class ContentState : std::uint8_t { Equal, NotCompared, SizesDiffer, ContentsDiffer, EqualAsText };

struct SyncRow {
  // By Side. The missing file of a single bears the name that its copy gets; a heading has its folder's path
  // with a final backslash as the left name.
  std::array<SyncFile, 2> files = {};
  std::array<bool, 2> has = {};
  std::size_t existing = 0;  // so much of the missing file's name are folders that are there
  bool unseen = false;       // a single whose place on the other side was not listed
  Direction proposed = Direction::None, direction = Direction::None;
  ContentState state = ContentState::Equal;

  bool IsHeading() const { return !has[kLeft] && !has[kRight]; }
  bool IsPair() const { return has[kLeft] && has[kRight]; }
  bool MayBeDeleted(bool asymmetric) const { return asymmetric && !has[kLeft] && has[kRight] && !unseen; }
};

enum class SyncSymbol { None, ToRight, ToLeft, Delete, Undecided, Question, Unequal, Equal, EqualAsText };
SyncSymbol SymbolOf(const SyncRow& row);

// Bits, as the settings keep them.
enum ShownRows : int { kToRight = 1, kEqual = 2, kUnequal = 4, kToLeft = 8, kPairs = 16, kSingles = 32 };
// Indexes of rows. A heading is shown only above a row.
std::vector<int> VisibleRows(std::span<const SyncRow> rows, int shown);

enum class RowAction { Click, DoubleClick, Toggle, Default, Unselect, ToRight, ToLeft, Reverse };
Direction DirectionAfter(RowAction action, const SyncRow& row, bool asymmetric);

// The file of that side has been deleted. False: nothing is left of the row.
bool LoseFile(SyncRow& row, Side side, bool asymmetric);

}  // namespace tools
