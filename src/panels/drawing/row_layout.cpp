#include "panels/drawing/row_layout.h"

#include <algorithm>
#include <array>

#include "foundation/settings.h"
#include "foundation/text/dos_time.h"
#include "foundation/text/path_text.h"
#include "foundation/text/text_direction.h"
#include "panels/drawing/entry_text.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

constexpr int kGap = 6;               // between texts that stand side by side
constexpr int kLeastExtInBrief = 64;  // pixels from the beginning of the name to a separate extension
constexpr std::size_t kMostComment = 256;

struct NameParts {
  std::string name, ext;
  bool ownColumn = false;  // for the extension, which else follows the name with its dot
};

NameParts PartsOf(const tfileitem& item, const RowStyle& style) {
  if (item.IsTreeRoot()) return {"\\", ""};
  const std::string_view whole = style.wholeNames ? std::string_view(item.Name) : item.LastPart();
  const std::string_view ext = item.GetExt();
  if (style.folderBehind && whole.size() < item.Name.size()) {
    const std::string_view folder(item.Name.data(), item.Name.size() - whole.size());
    return {DisplayName(whole) + "  -  " + DisplayName(folder), ""};
  }
  ShownName shown{DisplayName(whole), ""};
  if (!ext.empty()) {
    shown.ext = DisplayName(ext);
    shown.base.resize(shown.base.size() - std::min(shown.ext.size() + 1, shown.base.size()));
  }
  if (style.small83) shown = LowerCaseShortName(std::move(shown), item.IsDir());
  const bool ownColumn = style.stops.ext >= 0 && style.view != PanelView::Tree && !IsAbsolutePath(item.Name);
  if (shown.ext.empty()) return {shown.base};
  return ownColumn ? NameParts{shown.base, shown.ext, true} : NameParts{shown.base, "." + shown.ext};
}

// Where the time would be cut, the date stands alone.
std::string DateText(const tfileitem& item, const RowStyle& style, const TextWidth& width) {
  if (item.DateTime == kDateUnknown) return "   ?";
  const DosTime time = item.DateTime;
  if (item.DateTime == kNoDate || !HasDate(time)) return "";
  const std::string date = FormatDosDate(time, style.century);
  if (item.Flags & flag::kDateOnly) return date;
  std::string whole = date + " " + FormatDosTime(time, false, style.amPm);
  return style.stops.dateStart + width(whole) <= style.width ? whole : date;
}

std::string SizeText(const tfileitem& item, const RowStyle& style) {
  if (item.IsDir() && item.Size <= 0 && !(item.Marks & mark::kCounted)) {
    const bool shell = item.Comment && dynamic_cast<const tIdListFileItem*>(&item);
    return shell ? "<" + *item.Comment + ">" : "<DIR>";
  }
  if (item.Size == kSizeUnknown) return "?   ";
  return item.Size == kNoSize ? "" : FormatFileSize(item.Size, style.sizeStyle);
}

class RowBuilder {
 public:
  RowBuilder(const tfileitem& item, const RowStyle& style, const TextWidth& width, int indent)
      : item_(item), style_(style), width_(width), left_(indent + style.textStart) {}

  RowLayout Build() {
    row_.lineBelow = style_.folderBehind && (item_.Flags & flag::kGroupEnd);
    const NameParts parts = PartsOf(item_, style_);
    if (style_.view != PanelView::Full) {
      AddNameAndExt(parts, style_.width - 2 * kGap, -1);
      return std::move(row_);
    }
    const ColumnStops stops = style_.comments ? CommentStops(style_.stops) : style_.stops;
    int end = stops.commentStart - kGap;
    if (!style_.comments) {
      std::string size = SizeText(item_, style_);
      const int sizeWidth = size.empty() ? 0 : width_(size);
      end = stops.sizeEnd - sizeWidth - (sizeWidth ? kGap : 0);
      details_ = {RowPiece{std::move(size), stops.sizeEnd - sizeWidth, sizeWidth},
                  Measured(DateText(item_, style_, width_), stops.dateStart),
                  Measured(item_.DateTime == kNoDate ? "" : AttributeText(), stops.attrStart)};
    } else if (item_.Comment && !item_.IsParent()) {
      details_[0] = Measured(std::string(FirstCharacters(*item_.Comment, kMostComment)), stops.commentStart);
    }
    AddNameAndExt(parts, end, stops.ext);
    for (RowPiece& piece : details_)
      if (!piece.text.empty()) row_.pieces.push_back(std::move(piece));
    return std::move(row_);
  }

 private:
  RowPiece Measured(std::string text, int x) const {
    const int width = text.empty() ? 0 : width_(text);
    return {std::move(text), x, width};
  }

  std::string AttributeText() const {
    const bool unixForm = (item_.Flags & flag::kModeValid) || item_.UnixMode != 0;
    return GetAttributeText(item_, unixForm && style_.unixRights);
  }

  // Of a path its folder is cut, or left out where the file's name alone does not fit. A name is cut before
  // its `ext`, unless that takes most of the room itself.
  std::string CutName(std::string beginning, const std::string& ext, const std::string& close,
                      int room) const {
    if (const std::size_t slash = beginning.rfind('\\'); slash != beginning.npos) {
      const std::string file = beginning.substr(slash) + ext + close;
      if (width_(".." + file) <= room) return CutText(beginning.substr(0, slash), room, width_, file);
      beginning.erase(0, slash + 1);
    }
    return width_(ext) <= room / 2 ? CutText(beginning, room, width_, ext + close)
                                   : CutText(beginning + ext, room, width_, close);
  }

  void AddName(const std::string& name, int end, const std::string& ext = {}) {
    const bool brackets = style_.brackets && item_.IsDir();
    const std::string beginning = brackets ? "[" + name : name, close = brackets ? "]" : "";
    const int room = std::max(end - left_, 0);
    std::string whole = beginning + ext + close;
    int width = width_(whole);
    if (width > room) {
      row_.nameNeeds = width;
      whole = CutName(beginning, ext, close, room);
      width = width_(whole);
    }
    if (whole.find('\\') != whole.npos) whole = PathInOrder(std::move(whole));
    row_.pieces.push_back({std::move(whole), left_, width});
  }

  // `stop`: where the column of the extensions begins; -1 in brief view, where it ends at `end`.
  void AddNameAndExt(const NameParts& parts, int end, int stop) {
    row_.nameEnd = end;
    if (!parts.ownColumn) return AddName(parts.name, end, parts.ext);
    if (stop >= 0) {
      stop = std::min(stop, end);
      AddName(parts.name, stop - kGap);
      row_.pieces.push_back(Measured(CutText(parts.ext, end - stop, width_), stop));
      return;
    }
    RowPiece ext = Measured(parts.ext, 0);
    AddName(parts.name, end - ext.width - kGap);
    const RowPiece& name = row_.pieces.front();
    ext.x = std::max({end - ext.width, name.x + name.width + kGap, left_ + kLeastExtInBrief});
    row_.pieces.push_back(std::move(ext));
  }

  const tfileitem& item_;
  const RowStyle& style_;
  const TextWidth& width_;
  const int left_;
  RowLayout row_;
  std::array<RowPiece, 3> details_{};
};

// Widths of single characters, added up: never dear, and close enough to find the widest names.
class RoughWidth {
 public:
  explicit RoughWidth(const TextWidth& width) {
    for (int c = 32; c < 127; ++c) ascii_[c] = width(std::string(1, static_cast<char>(c)));
    other_ = width("\xE4\xB8\x80");  // a wide one stands for all others
  }
  int operator()(std::string_view text) const {
    int sum = 0;
    for (const unsigned char c : text) sum += c < 128 ? ascii_[c] : c >= 0xC0 ? other_ : 0;
    return sum;
  }

 private:
  std::array<int, 128> ascii_{};
  int other_;
};

}  // namespace

RowStyle StyleOf(const PanelState& panel, const Settings& settings) {
  RowStyle style;
  style.view = panel.view;
  style.comments = panel.commentsView;
  style.wholeNames = panel.branchView && panel.view == PanelView::Full;
  style.folderBehind = panel.listKind == PanelListKind::Generated;
  const PlaceKind kind = panel.location.Kind();
  style.unixRights = kind == PlaceKind::Connection || kind == PlaceKind::Plugin;
  style.brackets = settings.dirBrackets;
  style.century = settings.showCentury;
  style.amPm = settings.showAmPm;
  style.small83 = settings.small83Names;
  style.sizeStyle = settings.sizeStyle;
  return style;
}

RowLayout LayoutRow(const tfileitem& item, const RowStyle& style, const TextWidth& width, int indent) {
  return RowBuilder(item, style, width, indent).Build();
}

std::string CutText(std::string_view text, int room, const TextWidth& width, std::string_view end) {
  if (width(std::string(text) + std::string(end)) <= room) return std::string(text) + std::string(end);
  const auto cut = [&](std::size_t count) {
    const std::string_view beginning = FirstCharacters(text, count);
    return std::string(beginning) + CutMark(beginning) + std::string(end);
  };
  std::size_t fits = 0, tooMany = CharacterCount(text);
  while (fits + 1 < tooMany) {
    const std::size_t middle = (fits + tooMany) / 2;
    (width(cut(middle)) <= room ? fits : tooMany) = middle;
  }
  return cut(fits);
}

int BriefColumnWidth(const PanelState& panel, const RowStyle& style, const TextWidth& width) {
  const RoughWidth rough(width);
  const int brackets = style.brackets ? width("[]") : 0;
  struct Candidate {
    int rough;
    const tfileitem* item;
  };
  std::vector<Candidate> widest;  // the few that may decide
  constexpr std::size_t kExactly = 16;
  const auto wider = [](const Candidate& a, const Candidate& b) { return a.rough > b.rough; };
  for (const FileItemPtr& item : panel.List()) {
    const int estimate = rough(item->LastPart()) + (item->IsDir() ? brackets : 0);
    if (widest.size() == kExactly && estimate <= widest.front().rough) continue;
    widest.push_back({estimate, item.get()});
    std::push_heap(widest.begin(), widest.end(), wider);
    if (widest.size() <= kExactly) continue;
    std::pop_heap(widest.begin(), widest.end(), wider);
    widest.pop_back();
  }
  int most = 0;
  for (const Candidate& candidate : widest) {
    const tfileitem& item = *candidate.item;
    most = std::max(most, width(DisplayName(item.LastPart())) + (item.IsDir() ? brackets : 0));
  }
  return style.textStart + most + 2 * kGap;
}

RowColors ColorsOf(const PanelColors& colors, int itemColor, bool selected, bool cursor) {
  const int ink = itemColor >= 0 ? itemColor : colors.fore;
  const bool selectionBar = selected && colors.inverseSelection;
  const bool cursorBar = cursor && colors.inverseCursor && !colors.inverseSelection;
  if (selectionBar) return {colors.mark, colors.cursorText, false, true, false, false};
  if (cursorBar && !selected)
    return {colors.cursor >= 0 ? colors.cursor : colors.fore, colors.cursorText, true, false, false, false};
  const int back = cursorBar ? (colors.cursor >= 0 ? colors.cursor : colors.fore) : colors.back;
  return {back, selected ? colors.mark : ink, cursorBar, false, selected, selected && colors.mark == ink};
}
