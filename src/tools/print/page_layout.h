// How a list flows through columns and pages. Lengths are tenths of a millimetre from the upper left corner
// of the sheet. A list is measured once for a font; other margins only deal out its lines again.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "tools/print/print_settings.h"
#include "tools/print/printed_list.h"
#include "viewer/print/pages.h"

namespace tools {

using MeasureText = std::function<int(std::string_view text)>;

// What a row shows.
struct RowTexts {
  std::string name = {}, size = {}, date = {}, attributes = {};
};
RowTexts TextsOfEntry(const PrintedList& list, std::size_t row);
RowTexts TextsOfSide(const SyncRow& row, Side side);

struct ListMeasures {
  int lineHeight = 1, gap = 0, size = 0, date = 0, attributes = 0;
  struct Row {
    int name = 0, size = 0, rightName = 0;  // name: with the indent of a tree
  };
  std::vector<Row> rows = {};
};
ListMeasures MeasureList(const PrintedList& list, int lineHeight, const MeasureText& measure,
                         const std::stop_token& stop = {});

struct PageLayout {
  int width = 0, height = 0;       // of the sheet
  Rect printable = {}, body = {};  // body: of the list's lines
  int headerTop = 0;
  int nameWidth = 0;                    // the most that a name may take
  int widestName = 0, widestRight = 0;  // at most that
  int fixedWidth = 0, columnWidth = 0, rowWidth = 0;
  int columnsPerPage = 1;
  bool twoLineRows = false;
  std::vector<std::size_t> columnStart = {};  // and the end of the last one; none: there is no room

  bool HasRoom() const { return !columnStart.empty(); }
  int ColumnCount() const { return HasRoom() ? static_cast<int>(columnStart.size()) - 1 : 0; }
  int PageCount() const { return std::max(1, (ColumnCount() + columnsPerPage - 1) / columnsPerPage); }
};
PageLayout LayOut(const PrintedList& list, const ListMeasures& measures, const viewer::PaperMetrics& paper,
                  const PrintSettings& settings);
int LinesOf(const PrintedList& list, std::size_t row, const ListMeasures& measures, const PageLayout& layout);
int RoomForName(const PrintedList& list, std::size_t row, const ListMeasures& measures,
                const PageLayout& layout);

std::string ExpandHeaderText(std::string_view text, std::string_view title, int page, int pages);
// The longest beginning, in whole characters, that is no wider; and the same with ".." where it is cut.
std::string_view FittingPart(std::string_view text, int width, const MeasureText& measure);
std::string CutToWidth(std::string_view text, int width, const MeasureText& measure);

}  // namespace tools
