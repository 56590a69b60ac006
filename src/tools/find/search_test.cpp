#include "tools/find/search.h"

#include "fileops/job/entry_states.h"
#include "fileops/job/panel_entries.h"
#include "panels/load.h"
#include "panels/result_list.h"
#include "panels/test_support.h"
#include "tools/find/search_rules.h"
#include "tools/find/search_start.h"
#include "tools/test_support.h"

namespace tools {
namespace {

class Searching : public ToolTest {
 protected:
  Searching() {
    order.options.searchIn = At("t");
    order.order = {.type = kSortName};
  }
  // The names below the tree; "|" ends a group.
  std::string Found() {
    std::string names;
    for (const Hit& hit : RunSearch(order, progress).hits)
      names += (names.empty() ? "" : " ") + hit.Name.substr(At("t").size() + 1) +
               (hit.Flags & flag::kGroupEnd ? "|" : "");
    return names;
  }
  void AskForEqualContents() { order.options.duplicates = {true, false, true, true}; }
  SearchOrder order;
};

TEST(StartFolders, AreCutOnlyBeforeAbsolutePaths) {
  using List = std::vector<std::string>;
  EXPECT_EQ(StartFolders("c:\\a; ;d:\\b;/usr", "c:\\p"), (List{"c:\\a", "d:\\b", "c:\\usr"}));
  EXPECT_EQ(StartFolders("c:\\a;b", "c:\\p"), List{"c:\\a;b"});
  EXPECT_EQ(StartFolders("sub", "c:\\p\\"), List{"c:\\p\\sub"});
  EXPECT_EQ(StartFolders("\\x", "c:\\p"), List{"c:\\x"});
  EXPECT_EQ(StartFolders("", "c:\\p"), List{"c:\\p"});
}

class StartOfSearch : public PanelFolders {};

TEST_F(StartOfSearch, GoesByTheCursorAndThePanel) {
  for (const char* name : {"l\\sub\\x", "r\\x"}) Make(name);
  LoadPanelPath(kLeft, {.path = At("l")});
  LoadPanelPath(kRight, {.path = At("r")});
  Panel(kLeft).SetCursorToName("sub");
  EXPECT_EQ(FindFilesStart(false, 0), At("l"));
  EXPECT_EQ(FindFilesStart(true, 0), At("l\\sub"));
  EXPECT_EQ(FindFilesStart(true, 1), At("r"));
  EXPECT_EQ(FindFilesStart(true, 'd'), "d:\\");
  Panel(kLeft).SetPath({.path = "0:/pub"});
  EXPECT_EQ(FindFilesStart(false, 0), "");
}

TEST(SearchRules, KeepNameOrSizeAndOneKindOfText) {
  SearchOptions before, now;
  before.duplicates = {true, false, true, true};
  now.duplicates = {true, false, false, true};
  before.oemText = now.oemText = now.unicodeText = true;
  const SearchOptions result = Reconciled(before, now);
  EXPECT_TRUE(result.duplicates.sameName && !result.duplicates.sameSize && !result.duplicates.sameContents);
  EXPECT_TRUE(result.unicodeText && !result.oemText);
}

TEST_F(Searching, EntersNoLinkAndNoHiddenFolderButAStart) {
  for (const char* name : {"t\\a.txt", "t\\sub\\b.txt", "t\\.hid\\c.txt", "out\\d.txt"}) Make(name, "needle");
  ASSERT_TRUE(Shell("ln -s ../out t/link.txt && ln -s a.txt t/e.txt && mkfifo t/pipe.txt"));
  order.withHidden = false;
  order.options.searchFor = "*.txt";
  EXPECT_EQ(Found(), "link.txt a.txt e.txt sub\\b.txt");
  order.options.text = "NEEDLE";
  order.options.searchIn = At("t\\sub") + ";" + At("t") + ";" + At("t\\.hid") + ";" + At("t\\link.txt");
  EXPECT_EQ(Found(), ".hid\\c.txt a.txt e.txt link.txt\\d.txt sub\\b.txt");
  order.options.searchIn = At("none");
  EXPECT_FALSE(RunSearch(order, progress).startFound);
}

TEST_F(Searching, GivesTheSameHitsOnAnyNumberOfCores) {
  for (int i = 0; i < 300; ++i)
    Make("t\\" + std::to_string(i % 7) + "\\" + std::to_string(i % 5) + "\\" + std::to_string(i),
         i % 3 ? "a\nb" : "x\r\nab1\nc\n");
  order.options.text = "^ab\\d$";
  order.options.textIsRegex = true;
  order.order = {};
  order.helpers = 0;
  const std::string alone = Found();
  EXPECT_EQ(std::ranges::count(alone, '\\'), 200);
  order.helpers = 8;
  EXPECT_EQ(Found(), alone);
}

TEST_F(Searching, LooksIntoArchivesInPlaceOfAtThem) {
  Make("in\\far.txt", std::string(256 * 1024 - 3, '.') + "needle" + std::string(600'000, '.'));
  Make("in\\no.txt", "nothing");
  ASSERT_TRUE(Shell("mkdir t && tar cf t/a.tar in"));
  order.options.text = "needle";
  EXPECT_EQ(Found(), "a.tar");
  order.options.searchArchives = true;
  EXPECT_EQ(Found(), "a.tar/in\\far.txt");
  order.options.notContaining = true;
  EXPECT_EQ(Found(), "a.tar/in\\no.txt");
}

TEST_F(Searching, DuplicatesAreThoseWithTheSameBytes) {
  const std::string head(5000, 'h');
  for (const char* name : {"t\\a1", "t\\a3", "t\\a5", "in\\a6"}) Make(name, head + "a");
  for (const char* name : {"t\\a2", "t\\a4"}) Make(name, head + "b");
  Make("t\\single", head + "c");
  Make("t\\x", "1");
  Make("t\\y", "2");
  ASSERT_TRUE(Shell("ln t/x t/z && ln -s single t/link && tar cf t/b.tar in/a6 && ln -s b.tar t/c.tar"));
  AskForEqualContents();
  order.options.searchArchives = true;
  EXPECT_EQ(Found(), "x z| a1 a3 a5 b.tar/in\\a6| a2 a4|");
  progress.Cancel();
  EXPECT_EQ(Found(), "");
}

TEST_F(Searching, PartsBigFilesWhereTheirBytesDiffer) {
  const std::string head(300'000, 'h');
  std::string other = head;
  other[200'000] = 'o';
  for (const char* name : {"t\\a1", "t\\a3", "t\\a5"}) Make(name, head + "a");
  for (const char* name : {"t\\a2", "t\\a6"}) Make(name, head + "b");
  for (const char* name : {"t\\a4", "t\\a7"}) Make(name, other + "a");
  Make("t\\single", other + "b");
  AskForEqualContents();
  EXPECT_EQ(Found(), "a1 a3 a5| a2 a6| a4 a7|");
}

TEST_F(Searching, AFileIsNeverItsOwnTwin) {
  Make("t\\sub\\only", "precious");
  ASSERT_TRUE(Shell("ln -s sub t/link"));
  AskForEqualContents();
  order.options.searchIn = At("t") + ";" + At("t\\sub") + ";" + At("t\\link");
  EXPECT_EQ(Found(), "");
  order.options.onlySelected = true;
  order.selected = {At("t\\sub"), At("t\\sub\\only"), At("t\\link\\only")};
  EXPECT_EQ(Found(), "");
}

TEST_F(Searching, AFileMountedTwiceIsNotItsOwnTwin) {
  Make("t\\a", "precious");
  Make("t\\b");
  if (!Shell("mount --bind t/a t/b 2>&1")) GTEST_SKIP() << "no right to mount";
  AskForEqualContents();
  EXPECT_EQ(Found(), "");
  EXPECT_TRUE(Shell("umount t/b"));
}

TEST_F(Searching, TwinsByNameIgnoreCaseAndReachThePanelInOrder) {
  Make("t\\z\\a.txt", "1");
  Make("t\\y\\A.TXT", "22");
  for (const char* name : {"t\\b\\b", "t\\c\\b", "t\\c\\c"}) Make(name);
  order.options.duplicates = {true, true, false, false};
  const std::vector<Hit> hits = RunSearch(order, progress).hits;
  const tfilecollection list = ListOfHits(hits);
  ASSERT_EQ(list.Count(), 4);
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(list[i].Name, hits[i].Name);
    EXPECT_EQ(list[i].LastPart() == "b", i >= 2);
    EXPECT_EQ((list[i].Flags & flag::kGroupEnd) != 0, i % 2 == 1);
  }
}

TEST_F(Searching, GroupsStayApartWhenTheirLastEntriesGo) {
  for (const char* name : {"t\\a1", "t\\a2", "t\\a3"}) Make(name, "a");
  for (const char* name : {"t\\b1", "t\\b2"}) Make(name, "bb");
  AskForEqualContents();
  PanelState panel;
  panel.SetList(ListOfHits(RunSearch(order, progress).hits));
  const PanelEntries taken{.entries = {panel.List()[1], panel.List()[2]}};
  EntryStates states(2);
  for (const int i : {0, 1}) states.Set(i, EntryStates::Done);
  RemoveGone(panel, taken, states);
  ASSERT_EQ(panel.List().Count(), 3);
  EXPECT_TRUE(panel.List()[0].Flags & flag::kGroupEnd);

  panel.SetList(ListOfHits(RunSearch(order, progress).hits));
  RenameInResults(panel, {{At("t\\a1"), At("t\\a3")}});
  ASSERT_EQ(panel.List().Count(), 4);
  EXPECT_TRUE(panel.List()[1].Flags & flag::kGroupEnd);
}

}  // namespace
}  // namespace tools
