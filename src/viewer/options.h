// The viewer's section of the settings. ReadOptions reads it anew whenever a viewer opens or was configured.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "viewer/text_format.h"

namespace viewer {

constexpr char kSection[] = "Zivuri";

struct NumberKey {
  const char* key;
  int normal, least, most;
  int Parse(std::string_view text) const;  // `normal` for what is no number
  int Read() const;
};
constexpr NumberKey kTextWidth{"textwidth", 81, 2, 512}, kBinaryWidth{"binwidth", 75, 2, 256},
    kSearchGoBack{"SearchGoBack", 3, 0, 256}, kTabWidth{"TabWidth", 8, 1, 256};

struct Options {
  std::optional<ViewMode> startMode = {};  // std::nullopt: chosen by the contents
  std::optional<FontKind> startFont = {};
  bool bmpStartup = true, multimedia = true, rtf = true, otherImages = true, htmlAsText = true;
  bool linkBraces = true, wordWrap = true;
  int textWidth = kTextWidth.normal, binaryWidth = kBinaryWidth.normal;
  int searchGoBack = kSearchGoBack.normal, tabWidth = kTabWidth.normal;

  int LineWidth(ViewMode mode, bool wrap) const;
};
Options ReadOptions();

// Whether long lines are wrapped in the next viewer. Saved at the end of the program.
bool& ZivuriWrap();
void SaveZivuriWrap();

// "Courier New,-13,b,i,204". Screen fonts have their size in pixels, negative for the height of the letters
// alone; fonts for printing in points.
struct FontSpec {
  std::string face = {};
  int size = 8;
  bool bold = false, italic = false;
  int charset = 1;
};
FontSpec ParseFontSpec(std::string_view text);
std::string WriteFontSpec(const FontSpec& font);
std::string FontKey(FontKind kind);
std::string StoredFont(FontKind kind);  // "": the default
int CodePageOf(FontKind kind);          // by which 8-bit text is read in that font

}  // namespace viewer
