// How bytes become lines of characters.
#pragma once

#include <cstddef>
#include <string_view>

#include "foundation/text/charset.h"

namespace viewer {

// By the keys that choose them. Picture stands for all that is no text: media, rich text and plug-ins too.
enum class ViewMode { Text = 1, Binary, Hex, Picture, Html, Unicode, Utf8 };
enum class FontKind { Ansi = 1, Ascii, Variable, PrintFixed, PrintVariable };

constexpr int kUtf8 = 65001, kUtf16 = 1200, kUtf16BigEndian = 1201;
constexpr int kHexLineBytes = 16;

struct TextFormat {
  ViewMode mode = ViewMode::Text;
  int codePage = AnsiCodePage();
  int lineWidth = 81;
  bool wordWrap = true;
  int hexDigits = 8;  // of the offset

  bool IsGrid() const { return mode == ViewMode::Binary || mode == ViewMode::Hex; }  // a cell for each byte
  bool IsUtf16() const { return codePage == kUtf16 || codePage == kUtf16BigEndian; }
  bool IsDoubleByte() const;
  int Unit() const { return IsUtf16() ? 2 : 1; }
};

struct Decoded {
  char32_t character;  // U+FFFD for a byte that is none
  int length;
};
Decoded DecodeAt(std::string_view bytes, std::size_t at, const TextFormat& format);

}  // namespace viewer
