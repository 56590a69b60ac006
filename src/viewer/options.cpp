#include "viewer/options.h"

#include <algorithm>
#include <tuple>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"

namespace viewer {
namespace {

bool IsOn(const char* key) {
  return MainSettings().GetInt(kSection, key, 1) != 0;
}

struct Wrap {
  bool read, now;
};
std::optional<Wrap> wrap;

}  // namespace

int NumberKey::Parse(std::string_view text) const {
  return std::clamp(ParseInteger(Trimmed(text)).value_or(normal), least, most);
}

int NumberKey::Read() const {
  return Parse(MainSettings().Get(kSection, key));
}

int Options::LineWidth(ViewMode mode, bool wrapped) const {
  constexpr int kUnwrapped = 256;
  if (mode == ViewMode::Hex) return kHexLineBytes;
  if (mode == ViewMode::Binary) return binaryWidth;
  if (!wrapped) return kUnwrapped;
  return mode == ViewMode::Unicode ? std::min(textWidth, kUnwrapped) : textWidth;
}

Options ReadOptions() {
  Options options{.bmpStartup = IsOn("BmpStartup"),
                  .multimedia = IsOn("Multimedia"),
                  .rtf = IsOn("RTF"),
                  .otherImages = IsOn("IView"),
                  .htmlAsText = IsOn("HTMLasText"),
                  .linkBraces = IsOn("LinkBraces"),
                  .wordWrap = IsOn("WordWrap"),
                  .textWidth = kTextWidth.Read(),
                  .binaryWidth = kBinaryWidth.Read(),
                  .searchGoBack = kSearchGoBack.Read(),
                  .tabWidth = kTabWidth.Read()};
  const int startup = MainSettings().GetInt(kSection, "Startup", 0);
  if (const int mode = startup & 15) options.startMode = static_cast<ViewMode>(mode <= 3 ? mode : 1);
  if (const int font = startup >> 4 & 15) options.startFont = static_cast<FontKind>(font <= 3 ? font : 1);
  return options;
}

bool& ZivuriWrap() {
  if (!wrap) wrap = Wrap{IsOn("Wrap"), IsOn("Wrap")};
  return wrap->now;
}

void SaveZivuriWrap() {
  if (wrap && wrap->now != wrap->read)
    std::ignore = MainSettings().Set(kSection, "Wrap", wrap->now ? "1" : "0");
  wrap.reset();
}

FontSpec ParseFontSpec(std::string_view text) {
  const std::vector<std::string_view> parts = Split(text, ',');
  FontSpec font{.face = std::string(parts[0])};
  if (parts.size() > 1) font.size = ParseInteger(parts[1]).value_or(font.size);
  for (std::size_t i = 2; i < parts.size(); ++i) {
    font.bold |= StartsWithNoCase(parts[i], "b");
    font.italic |= StartsWithNoCase(parts[i], "i");
    font.charset = ParseInteger(parts[i]).value_or(font.charset);
  }
  return font;
}

std::string WriteFontSpec(const FontSpec& font) {
  constexpr int kOemCharset = 255;
  const bool own = font.charset > 1 && font.charset != kOemCharset;
  return font.face + "," + std::to_string(font.size) + (font.bold ? ",b" : "") + (font.italic ? ",i" : "") +
         (own ? "," + std::to_string(font.charset) : "");
}

std::string FontKey(FontKind kind) {
  return "Font" + std::to_string(static_cast<int>(kind));
}

std::string StoredFont(FontKind kind) {
  return MainSettings().Get(kSection, FontKey(kind));
}

int CodePageOf(FontKind kind) {
  if (kind == FontKind::Ascii) return OemCodePage();
  const int own = CharsetToCodePage(ParseFontSpec(StoredFont(kind)).charset);
  return own ? own : AnsiCodePage();
}

}  // namespace viewer
