#include "tools/print/page_layout.h"

#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/number_text.h"
#include "foundation/text/path_text.h"
#include "foundation/text/shown_time.h"
#include "panels/drawing/entry_text.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace tools {

namespace {

constexpr char kFolderSize[] = "<DIR>  ";
constexpr DosTime kSampleDate = 111111111;
constexpr int kFarOutside = 100'000;  // keeps sums of margins from overflowing

std::string DateText(DosTime time, bool ofPair) {
  if (!HasDate(time)) return {};
  return FormatDosDate(time, !ofPair && CurrentSettings()->showCentury) + ' ' + ShownTime(time, ofPair);
}

void PlaceBody(PageLayout& layout, const viewer::PaperMetrics& paper, const PrintSettings& settings,
               int lineHeight) {
  const auto bounded = [](int margin) { return std::clamp(margin, 0, kFarOutside); };
  const Rect& printable = paper.printable;
  layout.headerTop = std::max(bounded(settings.header), printable.y);
  const int left = std::max(bounded(settings.left), printable.x);
  const int top =
      std::max(bounded(settings.top), layout.headerTop + (settings.headerText.empty() ? 0 : lineHeight));
  const int right = std::min(paper.width - bounded(settings.right), printable.x + printable.width);
  const int bottom = std::min(paper.height - bounded(settings.bottom), printable.y + printable.height);
  layout.body = {left, top, right - left, bottom - top};
}

void FitEntries(PageLayout& layout, const PrintedList& list, const ListMeasures& measures) {
  const bool full = list.kind == PrintKind::Full;
  layout.fixedWidth = full ? measures.size + measures.date + measures.attributes + 2 * measures.gap : 0;
  layout.nameWidth = layout.body.width - (full ? layout.fixedWidth + 2 * measures.gap : 0);
  for (std::size_t row = 0; row < list.Count(); ++row) {
    const int beside = list.entries[row].Flags & flag::kHeading ? layout.fixedWidth : 0;
    layout.widestName = std::max(layout.widestName, measures.rows[row].name - beside);
  }
  layout.widestName = std::min(layout.widestName, layout.nameWidth);
  layout.columnWidth = layout.widestName + layout.fixedWidth + (full ? measures.gap : 0);
}

void FitPairs(PageLayout& layout, const PrintedList& list, const ListMeasures& measures) {
  const int side = measures.size + measures.date + 2 * measures.gap;
  layout.fixedWidth = 2 * side + measures.gap;
  layout.nameWidth = (layout.body.width - layout.fixedWidth - 2 * measures.gap) / 2;
  std::size_t fitting = 0;
  for (std::size_t row = 0; row < list.Count(); ++row) {
    const ListMeasures::Row& widths = measures.rows[row];
    const bool heading = list.pairs[row].IsHeading();
    fitting += heading || (widths.name <= RoomForName(list, row, measures, layout) &&
                           widths.rightName <= layout.nameWidth);
    layout.widestName =
        std::max({layout.widestName, widths.name - (heading ? layout.fixedWidth : 0), widths.rightName});
    layout.widestRight = std::max(layout.widestRight, widths.rightName);
  }
  layout.twoLineRows = layout.nameWidth <= measures.gap || fitting * 5 < list.Count() * 4;
  if (layout.twoLineRows) layout.nameWidth = layout.body.width - side - 3 * measures.gap;  // the symbol's
  layout.widestName = std::min(layout.widestName, layout.nameWidth);
  layout.widestRight = std::min(layout.widestRight, layout.nameWidth);
  layout.columnWidth =
      layout.twoLineRows ? layout.body.width : layout.fixedWidth + 2 * measures.gap + 2 * layout.widestName;
}

}  // namespace

RowTexts TextsOfEntry(const PrintedList& list, std::size_t row) {
  const FileData& entry = list.entries[row];
  const auto settings = CurrentSettings();
  const bool tree = list.kind == PrintKind::Tree;
  RowTexts texts{DisplayName(!tree ? entry.Name : row == 0 ? list.title : NameOf(entry.Name))};
  if (entry.IsDir() && settings->dirBrackets) texts.name = '[' + texts.name + ']';
  if (list.kind != PrintKind::Full || (entry.Flags & flag::kHeading)) return texts;
  texts.size =
      entry.IsDir() && entry.Size <= 0 ? kFolderSize : FormatFileSize(entry.Size, settings->sizeStyle);
  texts.date = DateText(entry.DateTime, false);
  texts.attributes = GetAttributeText(entry, false);
  return texts;
}

RowTexts TextsOfSide(const SyncRow& row, Side side) {
  const SyncFile& file = row.files[side];
  if (!row.has[side]) return {row.IsHeading() ? DisplayName(file.name) : ""};
  return {DisplayName(NameOf(file.name)), file.size < 0 ? "?" : Int64ToStrSep(file.size),
          DateText(file.time, true)};
}

ListMeasures MeasureList(const PrintedList& list, int lineHeight, const MeasureText& measure,
                         const std::stop_token& stop) {
  const bool pairs = list.kind == PrintKind::Synchronized;
  ListMeasures measures{std::max(lineHeight, 1), measure("  "), measure(kFolderSize),
                        measure(DateText(kSampleDate, pairs)), measure("aaaa")};
  for (std::size_t row = 0; row < list.Count() && !stop.stop_requested(); ++row) {
    const RowTexts texts = pairs ? TextsOfSide(list.pairs[row], kLeft) : TextsOfEntry(list, row);
    const RowTexts right = pairs ? TextsOfSide(list.pairs[row], kRight) : RowTexts();
    const int indent = list.kind == PrintKind::Tree ? TreeIndent(list.tree[row].depth, lineHeight) : 0;
    measures.rows.push_back({indent + measure(texts.name), measure(texts.size), measure(right.name)});
    measures.size = std::max({measures.size, measures.rows.back().size, measure(right.size)});
  }
  return measures;
}

int RoomForName(const PrintedList& list, std::size_t row, const ListMeasures& measures,
                const PageLayout& layout) {
  if (list.kind == PrintKind::Brief || list.kind == PrintKind::Tree) return layout.nameWidth;
  if (list.kind == PrintKind::Full && (list.entries[row].Flags & flag::kHeading))
    return layout.nameWidth + layout.fixedWidth;
  return layout.nameWidth + measures.size - measures.rows[row].size;
}

int LinesOf(const PrintedList& list, std::size_t row, const ListMeasures& measures,
            const PageLayout& layout) {
  if (list.kind == PrintKind::Synchronized) return layout.twoLineRows && !list.pairs[row].IsHeading() ? 2 : 1;
  return measures.rows[row].name <= RoomForName(list, row, measures, layout) ? 1 : 2;
}

PageLayout LayOut(const PrintedList& list, const ListMeasures& measures, const viewer::PaperMetrics& paper,
                  const PrintSettings& settings) {
  PageLayout layout{paper.width, paper.height, paper.printable};
  PlaceBody(layout, paper, settings, measures.lineHeight);
  if (measures.rows.size() != list.Count()) return layout;
  (list.kind == PrintKind::Synchronized ? FitPairs : FitEntries)(layout, list, measures);
  const int linesPerColumn = layout.body.height / measures.lineHeight;
  if (linesPerColumn < 1 || layout.nameWidth <= measures.gap) return layout;

  layout.columnStart = {0};
  int used = 0;
  for (std::size_t row = 0; row < list.Count(); ++row) {
    const int lines = LinesOf(list, row, measures, layout);
    if (used > 0 && used + lines > linesPerColumn) layout.columnStart.push_back(row), used = 0;
    used += lines;
  }
  layout.columnStart.push_back(list.Count());

  layout.rowWidth = std::min(layout.columnWidth, layout.body.width);
  const int step = std::max(1, layout.columnWidth + measures.gap);
  layout.columnsPerPage = std::max(1, (layout.body.width + measures.gap) / step);
  if (layout.columnsPerPage > 1)
    layout.columnWidth +=
        std::max(0, layout.body.width - layout.columnsPerPage * step) / (layout.columnsPerPage - 1);
  return layout;
}

std::string ExpandHeaderText(std::string_view text, std::string_view title, int page, int pages) {
  const DosTime now = CurrentDosTime();
  const std::pair<char, std::string> fields[] = {{'%', "%"},
                                                 {'D', FormatDosDate(now, true)},
                                                 {'T', ShownTime(now, false)},
                                                 {'d', DisplayName(title)},
                                                 {'p', std::to_string(page)},
                                                 {'t', std::to_string(pages)}};
  std::string expanded;
  for (std::size_t at = 0; at < text.size();) {
    if (text[at++] != '%') {
      expanded += text[at - 1];
    } else if (at < text.size()) {
      const char32_t letter = NextCharacter(text, at);
      for (const auto& [key, value] : fields)
        if (letter == static_cast<char32_t>(key)) expanded += value;
    }
  }
  return expanded;
}

std::string_view FittingPart(std::string_view text, int width, const MeasureText& measure) {
  std::size_t fits = 0;
  for (std::size_t most = CharacterCount(text); fits < most;) {
    const std::size_t middle = (fits + most + 1) / 2;
    if (measure(FirstCharacters(text, middle)) <= width)
      fits = middle;
    else
      most = middle - 1;
  }
  return FirstCharacters(text, fits);
}

std::string CutToWidth(std::string_view text, int width, const MeasureText& measure) {
  if (measure(text) <= width) return std::string(text);
  return std::string(FittingPart(text, width - measure(".."), measure)) + "..";
}

}  // namespace tools
