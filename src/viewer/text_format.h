// How bytes become lines of characters.
#pragma once

#include <cstddef>
#include <string_view>

#include "foundation/text/charset.h"

namespace viewer {

// The numbers are the keys that choose the modes, and stand in the settings.
enum class ViewMode {
  Text = 1,
  Binary,   // lines of so many bytes, whatever they hold
  Hex,      // 16 bytes in a line, as digits and as characters
  Picture,  // all that is no text: pictures, media, rich text and plug-ins
  Html,     // a page as text, without its tags
  Unicode,  // UTF-16
  Utf8
};
enum class FontKind {
  Ansi = 1,  // shows 8-bit text in the Windows code page of the user's language
  Ascii,     // in its DOS code page
  Variable,  // as Ansi, in a font of variable width
  PrintFixed,
  PrintVariable
};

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
  bool IsDoubleByte() const;  // a character has one byte or two, as in Shift JIS
  // The bytes of the shortest character. Every character begins at a multiple of it.
  int Unit() const { return IsUtf16() ? 2 : 1; }
};

struct Decoded {
  char32_t character;  // U+FFFD for a byte that belongs to none
  int length;
};
Decoded DecodeAt(std::string_view bytes, std::size_t at, const TextFormat& format);

}  // namespace viewer
