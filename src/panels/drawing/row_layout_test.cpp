#include "panels/drawing/row_layout.h"

#include <gtest/gtest.h>

#include "panels/tree/tree_row.h"
#include "platform/unicode.h"

namespace {

// Every character is ten pixels wide.
const TextWidth kTen = [](std::string_view text) { return static_cast<int>(CharacterCount(text)) * 10; };

tfileitem Item(const char* name, std::uint8_t attributes = 0, std::int64_t size = 0) {
  FileData data;
  data.Name = name;
  data.Attr = attributes;
  data.Size = size;
  return tfileitem(data);
}

RowStyle Style(PanelView view) {
  RowStyle style;
  style.view = view;
  style.width = 300;
  style.textStart = 20;
  style.stops = {200, 400, 420, 600, 300, 1400};
  return style;
}

std::string Shown(const RowLayout& row) {
  std::string text;
  for (const RowPiece& piece : row.pieces) text += std::to_string(piece.x) + ":" + piece.text + " ";
  return text;
}

TEST(RowLayout, PutsTextsIntoTheirColumns) {
  struct {
    const char* what;
    tfileitem item;
    RowStyle style;
    const char* shown;
  } cases[] = {
      {"file", Item("report.txt", attr::kArchive, 12345), Style(PanelView::Full),
       "20:report 200:txt 340:12,345 "},
      {"no extension may use its column", Item("a-name-without-any", 0, 5), Style(PanelView::Full),
       "20:a-name-without-any 390:5 "},
      {"folder", Item("usr.d", attr::kFolder), Style(PanelView::Full), "20:[usr.d] 350:<DIR> "},
      {"folder with a size", Item("usr", attr::kFolder, 77), Style(PanelView::Full), "20:[usr] 380:77 "},
      {"size unknown", Item("x", 0, kSizeUnknown), Style(PanelView::Full), "20:x 360:?    "},
      {"long name", Item("abcdefghijklmnopqrstuvwxyz.txt", 0, 5), Style(PanelView::Full),
       "20:abcdefghijklmno.. 200:txt 390:5 "},
      {"brief", Item("report.txt", 0, 5), Style(PanelView::Brief), "20:report 258:txt "},
      {"brief, cut folder", Item("abcdefghijklmnopqrstuvwxyzabcdef", attr::kFolder), Style(PanelView::Brief),
       "20:[abcdefghijklmnopqrstuv..] "},
  };
  for (auto& c : cases) EXPECT_EQ(Shown(LayoutRow(c.item, c.style, kTen)), c.shown) << c.what;
}

TEST(RowLayout, CutsNamesBeforeTheirExtensionAndWhereTheyEnd) {
  RowStyle style = Style(PanelView::Brief);
  style.stops.ext = -1;
  const std::pair<const char*, const char*> cases[] = {
      {"abcdefghijklmnopqrstuvwxyzabcdef.txt", "20:abcdefghijklmnopqrst...txt "},
      {"a.bcdefghijklmnopqrstuvwxyzabcdef", "20:a.bcdefghijklmnopqrstuvw.. "},
      {"אבגדהוזחטיכלמנסעפצקרשתאבגדהוזח", "20:אבגדהוזחטיכלמנסעפצקרשתא..\u200F "},
  };
  for (const auto& [name, shown] : cases) EXPECT_EQ(Shown(LayoutRow(Item(name), style, kTen)), shown);
}

TEST(RowLayout, OfAPathTheFolderIsCut) {
  RowStyle style = Style(PanelView::Full);
  style.wholeNames = true;
  EXPECT_EQ(Shown(LayoutRow(Item("some\\deep\\folder\\a.txt", 0, 5), style, kTen)),
            "20:some\\deep\\fol..\\a 200:txt 390:5 ");
  EXPECT_EQ(Shown(LayoutRow(Item("sub\\abcdefghijklmnopqrstuvwxyz.txt", 0, 5), style, kTen)),
            "20:abcdefghijklmno.. 200:txt 390:5 ");
}

TEST(RowLayout, SaysHowWideACutNameWouldBe) {
  const RowStyle style = Style(PanelView::Full);
  EXPECT_EQ(LayoutRow(Item("short.txt"), style, kTen).nameNeeds, -1);
  EXPECT_EQ(LayoutRow(Item("abcdefghijklmnopqrstuvwxyz.txt"), style, kTen).nameNeeds, 260);
}

TEST(RowLayout, ShowsCommentsInPlaceOfSizeAndDate) {
  RowStyle style = Style(PanelView::Full);
  style.comments = true;
  tfileitem item = Item("a.txt", 0, 5);
  item.DateTime = kDateUnknown;
  EXPECT_EQ(Shown(LayoutRow(item, style, kTen)), "20:a 100:txt ");
  item.Comment = std::make_unique<std::string>("mine");
  EXPECT_EQ(Shown(LayoutRow(item, style, kTen)), "20:a 100:txt 300:mine ");
}

TEST(RowLayout, NamesTheFolderOfSearchResults) {
  RowStyle style = Style(PanelView::Full);
  style.stops = {-1, 900, 920, 1000, 0, 0};
  style.folderBehind = true;
  EXPECT_EQ(LayoutRow(Item("c:\\dir\\a.txt"), style, kTen).pieces[0].text, "a.txt  -  c:\\dir\\");
}

TEST(RowColors, FollowTheLookOfCursorAndSelection) {
  PanelColors frame;
  PanelColors cursorBar{.cursor = 7, .cursorText = 8, .inverseCursor = true};
  PanelColors selectionBar{.cursorText = 8, .inverseSelection = true};
  EXPECT_EQ(ColorsOf(frame, 5, false, true).ink, 5);
  EXPECT_EQ(ColorsOf(frame, 5, true, false).ink, frame.mark);
  EXPECT_TRUE(ColorsOf(frame, frame.mark, true, false).bold);
  EXPECT_EQ(ColorsOf(cursorBar, 5, false, true).back, 7);
  EXPECT_EQ(ColorsOf(cursorBar, 5, false, true).ink, 8);
  EXPECT_EQ(ColorsOf(selectionBar, 5, true, true).back, selectionBar.mark);
  EXPECT_EQ(ColorsOf(selectionBar, 5, false, true).back, -1);
}

TEST(TreeRow, ItsBoxIsHitOnlyWhereItStands) {
  const TreeRow open{.depth = 2, .expanded = true}, leaf{.depth = 2}, root{.depth = -1, .expanded = true};
  EXPECT_TRUE(OnTreeBox(open, 20, 50));
  EXPECT_TRUE(OnTreeBox(open, 20, 55));
  EXPECT_FALSE(OnTreeBox(open, 20, 56));
  EXPECT_FALSE(OnTreeBox(leaf, 20, 50));
  EXPECT_FALSE(OnTreeBox(root, 20, -10));
}

TEST(ColumnStops, AHeaderDraggedBackAndForthChangesNothing) {
  const ColumnStops stops = AdjustStops(DefaultStops(8, 130, 120), 8, 1280);
  for (const bool comments : {false, true})
    EXPECT_EQ(StopsFromHeader(stops, comments, 8, HeaderWidths(stops, comments, 8, 640)), stops) << comments;
  EXPECT_EQ(AdjustStops(AdjustStops(stops, 8, 10), 8, 1280), stops);
}

TEST(ColumnStops, ANarrowListKeepsItsDatesWhole) {
  const ColumnStops stops = DefaultStops(8, 180, 120);
  const int dateEnd = stops.attrStart - 16;
  EXPECT_EQ(StopsForWidth(stops, 8, dateEnd, 60), stops);
  const ColumnStops narrow = StopsForWidth(stops, 8, dateEnd - 30, 60);
  EXPECT_EQ(narrow.dateStart, stops.dateStart - 30);
  EXPECT_EQ(narrow.ext, stops.ext);
  const ColumnStops least = StopsForWidth(stops, 8, 100, 60);
  EXPECT_EQ(least.ext, 60) << "the names give what they do not need";
  EXPECT_GE(least.sizeEnd - least.ext, 13 * 8) << "extension and size stay readable";
  const int gap = stops.sizeEnd - stops.ext - 13 * 8;
  EXPECT_EQ(StopsForWidth(stops, 8, dateEnd - gap - 40, 500).ext, stops.ext) << "the time of day goes first";
  EXPECT_EQ(StopsForWidth(stops, 8, dateEnd - gap - 55, 500).ext, stops.ext - 10) << "then the names";
  EXPECT_EQ(StopsForWidth(stops, 8, 100, 500).ext, 11 * 8);
}

TEST(ColumnStops, NamesGetWhatExtensionsAndSizesLeave) {
  const ColumnStops stops = DefaultStops(8, 180, 120);
  const int gap = stops.sizeEnd - stops.ext;
  EXPECT_EQ(StopsForNames(stops, 8, stops.ext - 1, 0), stops);
  EXPECT_EQ(StopsForNames(stops, 8, stops.ext + 20, 0).ext, stops.ext + 20);
  EXPECT_EQ(StopsForNames(stops, 8, 1000, 150).ext, stops.sizeEnd - 150);
  EXPECT_EQ(StopsForNames(stops, 8, 1000, gap + 9), stops);
}

TEST(ColumnStops, ANarrowWindowKeepsTheNames) {
  const ColumnStops stops = AdjustStops(DefaultStops(8, 130, 120), 8, 600);
  for (const bool comments : {false, true})
    EXPECT_GE(HeaderWidths(stops, comments, 8, 300)[0], 15 * 8) << comments;
  EXPECT_GE(AdjustStops(DefaultStops(12, 220, 180), 12, 1152).ext, 18 * 12) << "in a large font, too";
}

}  // namespace
