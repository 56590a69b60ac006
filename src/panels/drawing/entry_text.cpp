#include "panels/drawing/entry_text.h"

#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/model/panel_state.h"
#include "platform/drives/volumes.h"
#include "platform/unicode.h"

namespace {

std::string WithUnit(std::string number, int unit) {
  return number + " " + LoadLangStringQuiet(unit);
}

std::string WithDigit(std::int64_t whole, std::int64_t rest) {
  return Int64ToStrSep(whole) + UserLocale().decimal + std::to_string(rest * 10 / 1024);
}

bool InCapitals(std::string_view text) {
  return Upper(text) == text && Lower(text) != text;
}

std::string LowerButFirst(std::string_view text) {
  const std::string_view first = FirstCharacters(text, 1);
  return std::string(first) + Lower(text.substr(first.size()));
}

}  // namespace

std::string FormatFileSize(std::int64_t size, int style) {
  if (style == kSizeInBytes) return Int64ToStrSep(size);
  if (style == kSizeInKilobytes) return WithUnit(Int64ToStrSep((size + 512) / 1024), text::kKiloLetter);
  if (size < 1000) return WithUnit(Int64ToStrSep(size), text::kByteLetter);
  const bool mega = size >= 1000000;
  const std::int64_t inUnits = mega ? size / 1024 : size;  // of which 1024 make one of the unit shown
  const int unit = mega ? text::kMegaLetter : text::kKiloLetter;
  if (style == kSizeInUnits) return WithUnit(Int64ToStrSep(std::max<std::int64_t>(inUnits / 1024, 1)), unit);
  return WithUnit(WithDigit(inUnits / 1024, inUnits % 1024), unit);
}

std::string FormatSizeWithUnit(std::int64_t size, int style) {
  const std::string text = FormatFileSize(size, style);
  return style == kSizeInBytes ? WithUnit(text, text::kByteLetter) : text;
}

std::string GetAttributeText(const FileData& item, bool unixForm) {
  if (unixForm) {
    std::string text = item.Flags & flag::kLink ? "L" : "-";
    for (int shift = 6; shift >= 0; shift -= 3) text += static_cast<char>('0' + (item.UnixMode >> shift & 7));
    return text;
  }
  std::string text = "----";
  if (item.Attr & attr::kReadOnly) text[0] = 'r';
  if (item.Attr & attr::kArchive) text[1] = 'a';
  if (item.Attr & attr::kHidden) text[2] = 'h';
  if (item.Attr & attr::kSystem) text[3] = 's';
  return text;
}

ShownName LowerCaseShortName(ShownName name, bool folder) {
  const bool isShort = CharacterCount(name.base) <= (folder ? 12 : 8) && CharacterCount(name.ext) <= 3;
  const bool capitals = InCapitals(name.base + name.ext) && name.base.find(' ') == std::string::npos;
  if (!isShort || !capitals) return name;
  return {LowerButFirst(name.base), Lower(name.ext)};
}

std::string PanelInfoText(const PanelState& panel, const Volume* volume, int sizeStyle) {
  const PlaceKind kind = panel.location.Kind();
  if (kind == PlaceKind::Connection) {
    const std::string& url = panel.location.url;
    const std::size_t host = url.find("://") + 3;
    const std::size_t end = std::min(url.find('/', host), url.size());
    const std::size_t user = url.rfind('@', end);
    if (host < 3 || user == std::string::npos || user < host) return url.substr(0, end);
    return url.substr(0, host) + url.substr(user + 1, end - user - 1);
  }
  const bool real = kind == PlaceKind::Folder && volume;
  std::string label = real ? volume->label : "";
  if (label.empty()) label = LoadLangStringQuiet(text::kNoLabel);
  if (InCapitals(label)) label = Lower(label);
  std::string text = "[" + label + "]  ";
  if (!real || volume->total == 0) return text;
  return text + FormatSizeWithUnit(static_cast<std::int64_t>(volume->free), sizeStyle) +
         LoadLangStringQuiet(text::kOf) +
         FormatSizeWithUnit(static_cast<std::int64_t>(volume->total), sizeStyle) +
         LoadLangStringQuiet(text::kFree);
}

std::string SelectionText(const PanelState& panel, int sizeStyle) {
  return FormatText(text::kSelectionSummary, FormatSizeWithUnit(panel.Selected().size, sizeStyle),
                    FormatSizeWithUnit(panel.List().SizeSum(), sizeStyle),
                    Int64ToStrSep(panel.Selected().files), Int64ToStrSep(panel.List().FileCount()));
}

bool StatusShowsEntry(const PanelState& panel, bool longInStatus) {
  if (panel.view == PanelView::Tree) return true;
  return panel.Selected().entries == 0 && (panel.view == PanelView::Brief || longInStatus ||
                                           panel.branchView || panel.listKind != PanelListKind::Location);
}
