#include "viewer/line_characters.h"

#include <algorithm>

#include "foundation/text/number_text.h"
#include "platform/unicode.h"

namespace viewer {
namespace {

constexpr char32_t kByteOrderMark = 0xFEFF, kSign = U'·';

struct Span {
  char32_t first, last;
};
constexpr Span kControls[] = {{0, 8}, {10, 31}, {0x7F, 0x9F}, {0x2028, 0x2029}};
// Characters of 8-bit code pages that would break a grid of equal cells: tabs, combining marks, marks that
// turn the direction of the line.
constexpr Span kOutOfGrid[] = {{9, 9},           {0xAD, 0xAD},    {0x300, 0x36F}, {0x591, 0x5C7},
                               {0x64B, 0x65F},   {0xE31, 0xE31},  {0xE34, 0xE3A}, {0xE47, 0xE4E},
                               {0x200B, 0x200F}, {0xE000, 0xFFFD}};

bool Among(std::span<const Span> spans, char32_t c) {
  return std::ranges::any_of(spans, [c](const Span& span) { return c >= span.first && c <= span.last; });
}

// "00000010: 41 42 43 44 45 46 47 48|49 4A                   | "
std::string HexColumns(const Line& line, int digits) {
  std::string text = IntToHex(line.start, digits) + ": ";
  for (std::size_t i = 0; i < kHexLineBytes; ++i) {
    text += i < line.bytes.size() ? IntToHex(static_cast<unsigned char>(line.bytes[i]), 2) : "  ";
    text += i == 7 ? '|' : ' ';
  }
  return text + "| ";
}

RunKind KindOf(Position at, int length, const Marks& marks) {
  if (marks.selection.Meets(at, length) || marks.match.Meets(at, length)) return RunKind::Selected;
  return LinkAtOffset(marks.links, at) ? RunKind::Link : RunKind::Normal;
}

}  // namespace

std::vector<Character> CharactersOf(const Line& line, const TextFormat& format, const Marks& marks) {
  std::vector<Character> characters;
  if (format.mode == ViewMode::Hex)
    for (const char c : HexColumns(line, format.hexDigits))
      characters.push_back({char32_t(c), line.start, 0});
  for (std::size_t i = 0; i < line.bytes.size();) {
    const auto [c, length] = DecodeAt(line.bytes, i, format);
    const Position at = line.start + i;
    i += length;
    if (c == kByteOrderMark) continue;
    const bool plain = !Among(kControls, c) && !(format.IsGrid() && Among(kOutOfGrid, c));
    characters.push_back({plain ? c : kSign, at, length, KindOf(at, length, marks)});
  }
  return characters;
}

std::string CopiedText(std::string_view bytes, const TextFormat& format) {
  std::string text;
  text.reserve(bytes.size());
  for (std::size_t i = 0; i < bytes.size();) {
    const auto [c, length] = DecodeAt(bytes, i, format);
    if (i > 0 || c != kByteOrderMark) AppendCharacter(text, c ? c : ' ');
    i += length;
  }
  if (format.IsGrid()) return text;
  if (text.ends_with('\r') || (text.size() > 2 && text.ends_with('\n') && !text.ends_with("\r\n")))
    text.pop_back();
  if (text.starts_with('\n')) text.erase(0, 1);
  return text;
}

}  // namespace viewer
