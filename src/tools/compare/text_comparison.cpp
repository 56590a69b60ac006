#include "tools/compare/text_comparison.h"

#include <algorithm>
#include <bit>
#include <future>

#include "foundation/files/checksums.h"
#include "platform/files/file.h"
#include "tools/compare/anchor_search.h"

namespace tools {

namespace {

constexpr std::size_t kFarthestAnchor = 50'000, kManyLines = 10'000;
constexpr std::uint32_t kLeastAnchorLimit = 5;

// Finds the line ends of one text, from front to back.
class LineEnds {
 public:
  LineEnds(std::string_view bytes, Units units)
      : bytes_(bytes), units_(units), return_(bytes.find('\r')), feed_(bytes.find('\n')) {}

  std::size_t Width() const { return units_ == Units::Bytes ? 1 : 2; }
  char32_t At(std::size_t at) const {
    if (at + Width() > bytes_.size()) return 0;
    return units_ == Units::Bytes ? static_cast<unsigned char>(bytes_[at]) : UnitAt(bytes_, at, units_);
  }

  std::size_t Next(std::size_t from) {
    if (units_ != Units::Bytes) {
      while (from < bytes_.size() && At(from) != '\r' && At(from) != '\n') from += 2;
      return std::min(from, bytes_.size());
    }
    if (return_ < from) return_ = bytes_.find('\r', from);
    if (feed_ < from) feed_ = bytes_.find('\n', from);
    return std::min({return_, feed_, bytes_.size()});
  }

  // CR LF and LF CR are one end.
  std::size_t Behind(std::size_t end) const {
    return end + Width() * (At(end + Width()) == (At(end) == '\r' ? U'\n' : U'\r') ? 2 : 1);
  }

 private:
  std::string_view bytes_;
  Units units_;
  std::size_t return_, feed_;
};

// Lines that are frequent say nothing about where the files agree.
std::vector<bool> RareLines(const std::vector<std::uint32_t>& left, const std::vector<std::uint32_t>& right,
                            std::size_t distinct) {
  std::vector<std::uint32_t> counts(distinct);
  for (const auto* ids : {&left, &right})
    for (const std::uint32_t id : *ids) ++counts[id];
  std::uint32_t limit = kLeastAnchorLimit;
  if (left.size() < kManyLines && right.size() < kManyLines) {
    std::vector<std::uint32_t> sorted = counts;
    std::ranges::sort(sorted);
    limit = std::max(limit, 2 * sorted[3 * distinct / 4]);
  }
  std::vector<bool> rare(distinct);
  for (std::size_t id = 1; id < distinct; ++id) rare[id] = counts[id] < limit;
  return rare;
}

}  // namespace

IoError TextComparison::Load(const std::string& path, std::string& bytes, const std::stop_token& stop) {
  constexpr std::size_t kTooLarge = INT32_MAX, kPiece = 4 << 20;
  File file;
  if (const IoError error = file.Open(path, Access::Read)) return error;
  if (file.OpenedSize() >= kTooLarge) return io::kNoMemory;
  bytes.reserve(file.OpenedSize() + kPiece);
  for (std::size_t count = kPiece; count == kPiece && !stop.stop_requested();) {
    const std::size_t before = bytes.size();
    bytes.resize(before + kPiece);
    if (const IoError error = file.Read(bytes.data() + before, kPiece, count)) return error;
    bytes.resize(before + count);
    if (bytes.size() >= kTooLarge) return io::kNoMemory;
  }
  return 0;
}

TextComparison::TextComparison(BySide<Text> texts, const TextRules& rules, const std::stop_token& stop)
    : rules_(rules) {
  for (const Side side : kSides) files_[side].text = std::move(texts[side]);
  BySide<std::vector<std::uint64_t>> hashes;
  auto right = std::async(std::launch::async, [&] { return HashLines(kRight, stop); });
  hashes[kLeft] = HashLines(kLeft, stop);
  hashes[kRight] = right.get();
  const std::size_t distinct = NumberLines(hashes, stop);
  if (!stop.stop_requested()) AlignLines(distinct);
}

std::vector<TextComparison::Span> TextComparison::SplitLines(const Text& text) {
  LineEnds ends(text.bytes, text.units);
  std::vector<Span> spans;
  std::size_t start = text.units == Units::Bytes && text.bytes.starts_with("\xEF\xBB\xBF") ? 3 : 0;
  do {
    if (ends.At(start) == 0xFEFF) start += 2;
    const std::size_t end = ends.Next(start);
    spans.push_back({static_cast<std::uint32_t>(start), static_cast<std::uint32_t>(end - start)});
    start = ends.Behind(end);
  } while (start < text.bytes.size());
  return spans;
}

std::vector<std::uint64_t> TextComparison::HashLines(Side side, const std::stop_token& stop) {
  Lines& file = files_[side];
  file.spans = SplitLines(file.text);
  std::vector<std::uint64_t> hashes(file.spans.size());
  std::string buffer;
  for (std::size_t i = 0; i < hashes.size() && !stop.stop_requested(); ++i) {
    const ComparedLine line = Line(side, i);
    hashes[i] = MixedHash(line.Normalised(rules_, buffer));
    const std::string_view shown = line.bytes.substr(0, kLongestShownLine);
    if (shown.size() * rules_.tabWidth <= file.widest) continue;
    std::size_t columns = shown.size() / (line.units == Units::Bytes ? 1 : 2);
    for (std::size_t tab = shown.find('\t'); tab != shown.npos; tab = shown.find('\t', tab + 1))
      columns += rules_.tabWidth - 1;
    file.widest = std::max(file.widest, columns);
  }
  return hashes;
}

// Returns how many numbers were given.
std::size_t TextComparison::NumberLines(const BySide<std::vector<std::uint64_t>>& hashes,
                                        const std::stop_token& stop) {
  struct Known {
    std::uint64_t hash;
    Side side;
    int line;
  };
  std::string buffer, otherBuffer;
  std::vector<Known> known = {{}};  // by number; the empty line is not in the table
  known.reserve(std::max(hashes[kLeft].size(), hashes[kRight].size()) * 9 / 8);
  std::vector<std::uint32_t> table(std::bit_ceil((hashes[kLeft].size() + hashes[kRight].size()) * 5 / 4 + 1));
  const std::size_t mask = table.size() - 1, empty = MixedHash({});

  const auto same = [&](const Known& a, const Known& b) {
    if (a.hash != b.hash) return false;
    const ComparedLine one = Line(a.side, a.line), other = Line(b.side, b.line);
    return (one.units == other.units && one.bytes == other.bytes) ||
           one.Normalised(rules_, buffer) == other.Normalised(rules_, otherBuffer);
  };
  const auto numberOf = [&](const Known& line, std::uint32_t likely) -> std::uint32_t {
    if (line.hash == empty && Line(line.side, line.line).Normalised(rules_, buffer).empty()) return 0;
    if (likely < known.size() && same(known[likely], line)) return likely;
    std::size_t slot = line.hash & mask;
    for (; table[slot]; slot = (slot + 1) & mask)
      if (same(known[table[slot]], line)) return table[slot];
    known.push_back(line);
    return table[slot] = known.size() - 1;
  };

  for (const Side side : kSides) {
    const std::vector<std::uint64_t>& own = hashes[side];
    files_[side].ids.resize(own.size());
    std::uint32_t last = 0;  // the second file mostly goes on as the first one did
    for (std::size_t i = 0; i < own.size() && !stop.stop_requested(); ++i) {
      __builtin_prefetch(&table[own[std::min(i + 16, own.size() - 1)] & mask]);
      last = files_[side].ids[i] = numberOf({own[i], side, static_cast<int>(i)}, last + 1);
    }
  }
  return known.size();
}

void TextComparison::AlignLines(std::size_t distinct) {
  const std::vector<std::uint32_t>&left = files_[kLeft].ids, &right = files_[kRight].ids;
  AnchorSearch search(left, right, RareLines(left, right, distinct));
  std::size_t i = 0, j = 0;
  const auto addRows = [&](std::size_t leftLines, std::size_t rightLines) {
    for (std::size_t k = 0; k < std::max(leftLines, rightLines); ++k) {
      files_[kLeft].inRow.push_back(k < leftLines ? static_cast<int>(i++) : kGap);
      files_[kRight].inRow.push_back(k < rightLines ? static_cast<int>(j++) : kGap);
    }
  };
  while (i < left.size() && j < right.size()) {
    if (left[i] == right[j]) {
      addRows(1, 1);
      continue;
    }
    const auto anchor = search.Find(i, j, kFarthestAnchor);
    if (!anchor) break;
    auto [a, b] = *anchor;
    while (a > 0 && b > 0 && left[i + a - 1] == right[j + b - 1]) --a, --b;
    addRows(a, b);
  }
  addRows(left.size() - i, right.size() - j);
}

int TextComparison::Rows() const {
  return static_cast<int>(files_[kLeft].inRow.size());
}

int TextComparison::LineInRow(Side side, int row) const {
  return files_[side].inRow[row];
}

ComparedLine TextComparison::Line(Side side, int line) const {
  const Lines& file = files_[side];
  return {{file.text.bytes.data() + file.spans[line].start, file.spans[line].length}, file.text.units};
}

bool TextComparison::Differs(int row) const {
  const int left = LineInRow(kLeft, row), right = LineInRow(kRight, row);
  return left == kGap || right == kGap || files_[kLeft].ids[left] != files_[kRight].ids[right];
}

Comparison::RowFinder TextComparison::Finder(Scan&) const {
  return [this](int row, int step, bool differing) {
    while (row >= 0 && row < Rows() && Differs(row) != differing) row += step;
    return row;
  };
}

std::size_t TextComparison::Read(Side side, std::uint64_t position, char* to, std::size_t count,
                                 Scan&) const {
  return position < Size(side) ? files_[side].text.bytes.copy(to, count, position) : 0;
}

std::uint64_t TextComparison::RowToOffset(Side side, int row) const {
  if (row < 0) return 0;
  for (; row < Rows(); ++row)
    if (const int line = LineInRow(side, row); line != kGap) return files_[side].spans[line].start;
  return Size(side);
}

int TextComparison::OffsetToRow(Side side, std::uint64_t offset) const {
  const Lines& file = files_[side];
  const int line = std::max<int>(
      std::ranges::upper_bound(file.spans, offset, {}, &Span::start) - file.spans.begin() - 1, 0);
  return std::find(file.inRow.begin() + line, file.inRow.end(), line) -
         file.inRow.begin();  // only gaps move it down
}

}  // namespace tools
