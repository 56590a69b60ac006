// One line of a compared file: its characters, what counts of them, and where it differs from another line.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/text/charset.h"

namespace tools {

struct TextRules {
  bool ignoreCase = true, ignoreRepeatedSpaces = true;
  int codePage = AnsiCodePage();  // of lines that are no UTF-8
  int tabWidth = 8;
};

enum class Units { Bytes, Utf16, Utf16BigEndian };

inline char32_t UnitAt(std::string_view bytes, std::size_t at, Units units) {
  const unsigned char first = bytes[at], second = bytes[at + 1];
  return units == Units::Utf16 ? first | second << 8 : first << 8 | second;
}

struct ComparedLine {
  std::string_view bytes;
  Units units = Units::Bytes;

  // Those of its first `most` bytes.
  std::u32string Characters(const TextRules& rules, std::size_t most = SIZE_MAX) const;
  // Two lines count as equal when these bytes are equal. The result may point into `buffer`.
  std::string_view Normalised(const TextRules& rules, std::string& buffer) const;
};

struct CharacterRange {
  std::size_t begin, end;
  bool operator==(const CharacterRange&) const = default;
};

// The characters of `line` that `other` does not have there.
std::vector<CharacterRange> MarkedRanges(std::u32string line, std::u32string other, bool ignoreCase);

}  // namespace tools
