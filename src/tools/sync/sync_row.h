// The rows of a comparison of two trees, and the rules by which clicks, keys and the "Show" buttons work on
// them.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "panels/model/file_item.h"
#include "panels/model/side.h"

namespace tools {

// What a file is that is dated later than its partner, but need not be newer: an upload that has never ended
// has left it, or it was copied while another program was still writing the original.
enum class Leftover : std::uint8_t {
  None,  // its date counts
  Part,  // the partner is the whole file
  Unclear,
};
// Before anybody looks into the files.
struct Suspicion {
  Leftover ifSameBytes = Leftover::None, ifOthers = Leftover::None;
};

struct SyncFile {
  std::string name = {};  // below the base, as its own side spells it
  std::int64_t size = kSizeUnknown, locator = 0;
  DosTime time = kNoDate;
  FileTime exactTime = 0;       // 0: the side keeps local times only
  DosTime listed = kNoDosTime;  // as the server's listing has it, in whatever zone. F5 gives a copy that time
  std::string linkText = {};
  bool link = false, dateOnly = false;
  bool oddSecond = false;  // its date is one second later than `time`
  bool roughTime = false;  // it may have lost up to two seconds, as on FAT
  // It is the archive that is the other side, or a link to the other side's base, so it is left alone.
  bool isOtherSide = false;

  // Whether a second listing shows the same file here.
  bool LooksLike(const SyncFile& other) const {
    return size == other.size && CompareTime(other) == 0 && link == other.link && linkText == other.linkText;
  }
  // Older or shorter than it was listed, so the file that it would replace may be worth more.
  bool IsLessThan(const SyncFile& before) const { return size < before.size || CompareTime(before) < 0; }

  FileTime Modified() const { return exactTime ? exactTime : PackedToFileTime(time); }
  void SetTime(FileTime exact) {
    time = FileTimeToPacked(exact);
    exactTime = exact;
  }

 private:
  int CompareTime(const SyncFile& other) const;
};

enum class Direction : std::uint8_t {
  None,  // the row is left alone
  ToRight,
  ToLeft,
  DeleteRight,  // only in an asymmetric comparison
};
constexpr Direction AwayFrom(Side side) {
  return side == kLeft ? Direction::ToRight : Direction::ToLeft;
}

// How the contents of a pair compare. It counts where the dates are equal or ignored.
enum class ContentState : std::uint8_t {
  Equal,  // as far as it was looked at: without "by content" the sizes are enough
  NotCompared,
  SizesDiffer,
  ContentsDiffer,
  EqualAsText,  // only the line ends differ, as after a transfer in text mode
};

struct SyncRow {
  // By Side. The missing file of a single bears the name that its copy gets; a heading has its folder's path
  // with a final backslash as the left name.
  std::array<SyncFile, 2> files = {};
  std::array<bool, 2> has = {};
  // Of a single: length of the leading part of the missing file's name whose folders exist.
  std::size_t existingLength = 0;
  bool unseen = false;  // a single whose folder on the other side could not be listed
  Direction proposed = Direction::None, direction = Direction::None;
  ContentState state = ContentState::Equal;

  bool IsHeading() const { return !has[kLeft] && !has[kRight]; }
  bool IsPair() const { return has[kLeft] && has[kRight]; }
  bool MayBeDeleted(bool asymmetric) const { return asymmetric && !has[kLeft] && has[kRight] && !unseen; }
};

enum class SyncSymbol {
  None,
  ToRight,
  ToLeft,
  Delete,
  Undecided,  // an empty box: a direction is proposed, but not chosen
  Question,   // the contents were not compared
  Unequal,
  Equal,
  EqualAsText,
};
SyncSymbol SymbolOf(const SyncRow& row);

// Bits, as the settings keep them.
enum ShownRows : int { kToRight = 1, kEqual = 2, kUnequal = 4, kToLeft = 8, kPairs = 16, kSingles = 32 };
// Indexes of rows. A heading is shown only above a row.
std::vector<int> VisibleRows(std::span<const SyncRow> rows, int shown);

enum class RowAction {
  Click,        // on the symbol: the next possible direction
  DoubleClick,  // on the symbol: against the proposed direction
  Toggle,       // Space and Insert: the proposed direction on or off; without one like a click
  Default,      // the proposed direction; this and the rest are items of the context menu
  Unselect,
  ToRight,
  ToLeft,
  Reverse,
};
Direction DirectionAfter(RowAction action, const SyncRow& row, bool asymmetric);

// Makes the row right after the file on `side` was deleted. False: the row has no file any more.
bool LoseFile(SyncRow& row, Side side, bool asymmetric);

}  // namespace tools
