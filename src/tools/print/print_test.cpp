#include "tools/print/page_layout.h"
#include "tools/test_support.h"

namespace tools {
namespace {

const viewer::PaperMetrics kPaper = {2100, 2970, {42, 42, 2016, 2886}};

int TenForEachByte(std::string_view text) {
  return static_cast<int>(text.size()) * 10;
}

PageLayout LaidOut(const PrintedList& list, const PrintSettings& settings = {}) {
  return LayOut(list, MeasureList(list, 50, TenForEachByte), kPaper, settings);  // 51 lines in a column
}

TEST(PageLayout, FillsColumnsLineByLineWithoutALimit) {
  PrintedList list{.entries = std::vector<FileData>(51 * 1200, {.Name = "file"})};
  EXPECT_EQ(LaidOut(list).ColumnCount(), 1200);
  list.entries[51].Name = std::string(200, 'x');  // two lines, at the top of a column
  const PageLayout layout = LaidOut(list);
  EXPECT_EQ(layout.columnStart[2], 101u);
  EXPECT_EQ(layout.columnsPerPage, 1);
}

TEST(PageLayout, GivesLongPairsTwoLinesThatStayOnThePage) {
  SyncRow row{.has = {true, true}};
  row.files[kLeft].name = row.files[kRight].name = std::string(90, 'x');
  const PageLayout layout = LaidOut({.kind = PrintKind::Synchronized, .pairs = std::vector(50, row)});
  EXPECT_TRUE(layout.twoLineRows);
  EXPECT_EQ(layout.columnStart, (std::vector<std::size_t>{0, 25, 50}));
  EXPECT_EQ(layout.rowWidth, layout.body.width);
}

TEST(PageLayout, KeepsToThePrintableAreaAndKnowsWhenThereIsNoRoom) {
  const PrintedList list{.entries = {{.Name = "a"}}};
  EXPECT_EQ(LaidOut(list, {.left = 0}).body.x, 42);
  EXPECT_EQ(LaidOut(list, {.top = 60}).body.y, 60);
  EXPECT_EQ(LaidOut(list, {.top = 60, .headerText = "x"}).body.y, 100);
  EXPECT_FALSE(LaidOut(list, {.left = 2'000'000'000}).HasRoom());
  EXPECT_FALSE(LaidOut(list, {.bottom = 2750}).HasRoom());
}

TEST(PageLayout, FillsTheHeaderAndCutsWholeCharacters) {
  EXPECT_EQ(ExpandHeaderText("%d - Page %p/%t %%%x%", "c:\\data\\", 2, 5), "c:\\data\\ - Page 2/5 %");
  EXPECT_EQ(CutToWidth("aääää", 60, TenForEachByte), "aä..");
}

class Printing : public ToolTest {};

TEST_F(Printing, GivesEachFolderABlockDownToTheLevel) {
  for (const char* name : {"a\\1.txt", "a\\b\\2.txt", "a\\c\\3.doc"}) Make(name, std::string(2048, 'x'));
  SubfolderListing listing{
      At() + '\\', {{.Name = "a", .Attr = attr::kFolder}}, {.type = kSortName}, 1, "*.*"};
  const auto lines = [&] {
    std::string text;
    for (const FileData& line : ExpandSubdirLevels(listing)) text += line.Name + '|';
    return text;
  };
  EXPECT_EQ(lines(), "a|a\\b|a\\c|1.txt|2 k in 1 files|");
  listing.levels = 2;
  listing.fileType = "*.txt";
  EXPECT_EQ(lines(), "a|1.txt|2 k in 1 files||a\\b|2.txt|2 k in 1 files|");
}

TEST_F(Printing, AnEmptyHeaderStaysEmpty) {
  PrintSettings settings = LoadPrintSettings();
  EXPECT_NE(settings.headerText, "");
  settings.headerText.clear();
  settings.left = 155;
  SavePrintSettings(settings);
  EXPECT_EQ(LoadPrintSettings().headerText, "");
  EXPECT_EQ(LoadPrintSettings().left, 155);
}

}  // namespace
}  // namespace tools
