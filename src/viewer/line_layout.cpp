#include "viewer/line_layout.h"

#include <algorithm>

#include "platform/unicode.h"

namespace viewer {
namespace {

constexpr Position kMostBack = 4000;  // a longer paragraph is stepped back by whole line widths
constexpr char32_t kByteOrderMark = 0xFEFF;

// The character CR or LF when it stands there, else 0.
char32_t BreakAt(std::string_view bytes, std::size_t at, const TextFormat& format) {
  if (at >= bytes.size()) return 0;
  const char32_t c = format.IsUtf16() ? DecodeAt(bytes, at, format).character : bytes[at];
  return c == '\r' || c == '\n' ? c : 0;
}

// CR LF and LF CR are one break.
std::size_t BreakLength(std::string_view bytes, std::size_t at, const TextFormat& format) {
  const char32_t first = BreakAt(bytes, at, format);
  if (!first) return 0;
  const char32_t second = BreakAt(bytes, at + format.Unit(), format);
  return (second && second != first ? 2 : 1) * format.Unit();
}

int Columns(const Decoded& one, const TextFormat& format) {
  if (format.codePage == kUtf8) return one.character == kByteOrderMark ? 0 : one.length > 2 ? 2 : 1;
  return std::max(one.length / format.Unit(), 1);
}

}  // namespace

std::string_view LineLayout::BytesOfLine(Position start) {
  constexpr int kMarkAndBreak = 16;
  return contents_.Bytes(start, 2 * format_.lineWidth + kMarkAndBreak);
}

LineLayout::Extent LineLayout::LineExtent(std::string_view bytes) const {
  if (format_.IsGrid()) {
    const std::size_t length = std::min<std::size_t>(format_.lineWidth, bytes.size());
    return {length, length};
  }
  const bool utf8 = format_.codePage == kUtf8;
  const int firstBlank = utf8 ? 1 : format_.lineWidth / 2;  // of those at which a line may be broken
  std::size_t at = 0, behindBlank = 0;
  for (int columns = 0; at < bytes.size() && !BreakAt(bytes, at, format_);) {
    const Decoded one = DecodeAt(bytes, at, format_);
    const bool full = columns >= format_.lineWidth;
    if (one.character == ' ' && columns >= firstBlank && !(full && utf8)) behindBlank = at + one.length;
    if (full) {
      if (behindBlank && format_.wordWrap && !format_.IsDoubleByte()) at = behindBlank;
      break;
    }
    columns += Columns(one, format_);
    at += one.length;
  }
  return {at, at + BreakLength(bytes, at, format_)};
}

Line LineLayout::LineAt(Position start) {
  start += start % format_.Unit();
  const std::string_view bytes = BytesOfLine(start);
  const Extent extent = LineExtent(bytes);
  return {start, start + static_cast<Position>(extent.next), std::string(bytes.substr(0, extent.length))};
}

Position LineLayout::NextLineStart(Position start) {
  start += start % format_.Unit();
  return start + LineExtent(BytesOfLine(start)).next;
}

// Where the line breaks begin that end the paragraph before this one, or 0. std::nullopt: further back than
// kMostBack.
std::optional<Position> LineLayout::BreakBefore(Position at) {
  const Position base = std::max<Position>(at - kMostBack, 0);
  const std::string_view bytes = contents_.Bytes(base, at - base);
  const std::size_t unit = format_.Unit();
  std::size_t back = bytes.size() - bytes.size() % unit;
  const auto before = [&] { return back ? BreakAt(bytes, back - unit, format_) : 0; };
  if (const char32_t last = before()) {
    back -= unit;
    if (before() && before() != last) back -= unit;
  }
  while (back && !before()) back -= unit;
  if (!back && base) return std::nullopt;
  // CR and LF pair from the beginning of a run of breaks. Of a very long run only the last ones are read.
  const std::size_t paragraph = back;
  constexpr std::size_t kLongRun = 64;
  while (before() && paragraph - back < kLongRun) back -= unit;
  return base + (before() ? paragraph : back);
}

Position LineLayout::CharacterStart(Position at) {
  const auto continues = [&] {
    const std::string_view bytes = contents_.Bytes(at, 2);
    if (format_.IsUtf16()) return bytes.size() == 2 && (bytes[format_.codePage == kUtf16] & 0xFC) == 0xDC;
    return format_.codePage == kUtf8 && !bytes.empty() && (bytes[0] & 0xC0) == 0x80;
  };
  for (int left = format_.IsUtf16() ? 1 : 3; left > 0 && at > 0 && continues(); --left) at -= format_.Unit();
  return at;
}

Position LineLayout::PrevLineStart(Position at) {
  if (at <= 0) return 0;
  if (format_.IsGrid()) return (at - 1) / format_.lineWidth * format_.lineWidth;
  at += at % format_.Unit();
  const std::optional<Position> known = BreakBefore(at);
  if (!known) return CharacterStart(std::max<Position>(at - format_.lineWidth * format_.Unit(), 0));
  for (Position start = *known;;) {
    const Position next = NextLineStart(start);
    if (next >= at || next == start) return start;
    start = next;
  }
}

Position LineLayout::LineStartOf(Position at) {
  return PrevLineStart(std::min(at + 1, contents_.Size()));
}

Position LineLayout::Step(Position from, int lines) {
  for (; lines > 0; --lines) from = NextLineStart(from);
  for (; lines < 0 && from > 0; ++lines) from = PrevLineStart(from);
  return from;
}

Position LineLayout::MaxTopPos(int rows) {
  rows = std::max(rows, 1);
  if (format_.IsGrid())
    return std::max<Position>(contents_.Size() / format_.lineWidth - (rows - 1), 0) * format_.lineWidth;
  // In a long paragraph the steps back are only a guess: the way forward counts.
  Position top = Step(contents_.Size(), -rows);
  Position bottom = Step(top, rows);
  for (int left = rows; left > 0 && bottom < contents_.Size(); --left) {
    top = NextLineStart(top);
    bottom = NextLineStart(bottom);
  }
  return top;
}

Range LineLayout::WordAt(Position at) {
  const auto inWord = [&](char32_t c) {
    if (!format_.IsUtf16()) return IsWordCharacter(c);
    return c != '\t' && c != '\n' && c != '\r' && c != ' ' && c != kByteOrderMark;
  };
  const Position base = std::max<Position>(at - kMostBack, 0);
  const std::string_view bytes = contents_.Bytes(base, 2 * kMostBack);
  Range word{base, base};
  for (std::size_t i = 0; i < bytes.size();) {
    const Decoded one = DecodeAt(bytes, i, format_);
    i += one.length;
    const Position end = base + i;
    if (inWord(one.character))
      word.end = end;
    else if (end > at)
      break;
    else
      word = {end, end};
  }
  return word.Meets(at, 1) ? word : Range{at, at};
}

}  // namespace viewer
