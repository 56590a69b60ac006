#include "panels/tabs/folder_tabs.h"

#include <gtest/gtest.h>

#include "foundation/settings.h"
#include "panels/load.h"
#include "panels/result_list.h"
#include "panels/tabs/saved_tabs.h"
#include "panels/tabs/tab_layout.h"
#include "panels/test_support.h"

namespace {

class FolderTabs : public PanelFolders {
 protected:
  FolderTabs() {
    for (const char* name : {"a\\1", "a\\2", "b\\1", "c\\1", "d\\1"}) Make(name);
    LetTabsFollowPanels();
    Go("a");
    Go("d", kRight);
  }
  void Go(const char* folder, Side side = kLeft) { LoadPanelPath(side, {.path = At(folder)}); }
  void Add(const char* folder, Side side = kLeft) {
    InsertDirTab(side, TabFor(side, {.path = At(folder)}), false);
  }
  // "a [b] *c": the current one stands in brackets.
  static std::string Strip(Side side = kLeft) {
    std::string text;
    for (const DirTab& tab : Tabs(side).tabs)
      text +=
          (text.empty() ? "" : " ") + (&tab == &Tabs(side).Current() ? "[" + tab.Text() + "]" : tab.Text());
    return text;
  }
  void ShowResults() {
    tfilecollection list;
    list.InsertAll(std::vector<FileData>{{.Name = At("a\\1")}, {.Name = At("b\\1")}});
    ShowResultsInPanel(kLeft, std::move(list));
  }
  PanelState& panel = Panel(kLeft);
};

TEST_F(FolderTabs, EachKeepsItsPlaceViewOrderAndSelection) {
  EXPECT_FALSE(TabsShown(kLeft));
  panel.SelectNames({"1"});
  panel.SetCursorToName("2");
  NewDirTab(kLeft, true);
  Go("b");
  panel.SortPanelByColumn(kSortSize);
  EXPECT_EQ(Strip(), "a [b]");
  StepTab(kLeft, 1);
  EXPECT_EQ(Strip(), "[a] b");
  EXPECT_EQ(panel.sortType, kSortName);
  EXPECT_EQ(panel.SelectedNames(), std::vector<std::string>{"1"});
  EXPECT_EQ(panel.CursorItem()->Name, "2");
  CloseDirTab(kLeft, 0);
  EXPECT_EQ(panel.sortType, kSortSize);
  EXPECT_EQ(panel.SelectedCount(), 0) << "b has a file of the same name";
  CloseDirTab(kLeft, 0);
  EXPECT_EQ(Strip(), "[b]");
  EXPECT_FALSE(TabsShown(kLeft));
}

TEST_F(FolderTabs, ALockedTabKeepsItsPlace) {
  const struct {
    int rule;
    const char *folder, *strip;
  } cases[] = {{0, "b", "*a b c [b]"},
               {1, "b", "*a [b] c"},
               {1, "d", "*a b c [d]"},
               {2, "d", "*a [d] c"},
               {3, "d", "*a b [d]"}};
  for (const auto& each : cases) {
    ChangeSettingsUnsaved([&](Settings& settings) { settings.lockedTabChange = each.rule; });
    Tabs(kLeft) = {};
    Go("a");
    ToggleTabLock(kLeft, 0);
    Add("b");
    Add("c");
    Go(each.folder);
    EXPECT_EQ(Strip(), each.strip) << each.rule;
  }
  host->Answer(kNo).Answer(kYes);
  CloseDirTab(kLeft, 0);
  CloseInactiveTabs(kLeft);
  EXPECT_EQ(Strip(), "*a [d]");
}

TEST_F(FolderTabs, ALoadThatIsGivenUpChangesNoTab) {
  Add("b");
  ShowResults();
  SetPanelWaiting({.run = [](auto, bool) { return false; }, .host = host});
  CloseDirTab(kLeft, 0);
  EXPECT_EQ(Strip(), "[Search result:] b");
  EXPECT_EQ(panel.List().Count(), 2);
  SetPanelWaiting({.run = {}, .host = host});
}

TEST_F(FolderTabs, ATabKeepsADriveThatIsAway) {
  InsertDirTab(kLeft, {.place = {.path = "q:\\stick"}}, false);
  panel.SelectNames({"2"});
  host->Answer(kCancel);
  EXPECT_FALSE(SelectTab(kLeft, 1));
  EXPECT_EQ(Strip(), "[a] stick");
  EXPECT_EQ(panel.SelectedCount(), 1);
}

TEST_F(FolderTabs, SearchResultsStayInTheirTab) {
  Add("b");
  ShowResults();
  RereadPanel(kLeft);
  RenameInResults(panel, {{At("a"), At("e")}});
  NewDirTab(kLeft, false);
  for (const int index : {1, 2, 1, 0}) {
    SelectTab(kLeft, index);
    EXPECT_EQ(panel.List().FindItemExact(At("e\\1")) >= 0, index != 1) << index;
  }
  GoToFoundFile(kLeft, At("a\\2"));
  EXPECT_EQ(Strip(), "[a] b Search result:");
  EXPECT_EQ(panel.CursorItem()->Name, "2");
}

TEST_F(FolderTabs, GoAlongWhenThePanelsAreExchanged) {
  Add("b");
  RenameTab(kLeft, 0, "mine", false);
  Add("c", kRight);
  ExchangePanels();
  EXPECT_EQ(Strip() + " | " + Strip(kRight), "[d] b | [mine] c");
  ToggleTabLock(kLeft, 0);
  SwapPanelsWithTabs();
  EXPECT_EQ(Strip() + " | " + Strip(kRight), "[mine] c | [*d] b");
  EXPECT_EQ(panel.GetPanelDir(), At("a") + "\\");
}

TEST_F(FolderTabs, ComeBackAfterARestart) {
  ShowResults();
  for (const char* folder : {"b", "c", "d"}) Add(folder);
  SelectTab(kLeft, 2);
  RenameTab(kLeft, 2, "work", true);
  ToggleTabLock(kLeft, 3);
  ASSERT_EQ(SaveDirTabs(kLeft), 0);
  Tabs(kLeft) = {};
  LoadDirTabs(kLeft, {.path = At("c")});
  Go("c");
  EXPECT_EQ(Strip(), "b [*work] *d");
}

TEST_F(FolderTabs, TabFilesServeEitherSideAndAreNotTrusted) {
  Add("b");
  ASSERT_EQ(SaveTabFile(kLeft, At("both.tab"), true), 0);
  LoadTabFile(kRight, At("both.tab"), false);
  EXPECT_EQ(Strip() + " | " + Strip(kRight), "[d] | [a] b");

  LoadTabFile(kRight, Make("empty.tab", "[activetabs]\nactivetab=0\n"), false);
  EXPECT_EQ(Strip(kRight), "[a] b");
  LoadTabFile(
      kRight,
      Make("odd.tab", "[activetabs]\nactivetab=99\n0_path=c:\\x.zip\\in\\\n0_options=1|2|1|8|1\n1_path=" +
                          At("c") + "\n1_options=7|-3|x|4000|1|1\n"),
      false);
  EXPECT_EQ(Strip(kRight), "in [*c]");
  EXPECT_EQ(Tabs(kRight).tabs[0].place.ArchiveFile(), "c:\\x.zip");
  EXPECT_EQ(Panel(kRight).view, PanelView::Full);
  EXPECT_EQ(Panel(kRight).location.Kind(), PlaceKind::Folder);
}

TEST(TabLayout, SharesOrBreaksTheRow) {
  const std::vector<int> widths = {150, 150, 150, 60};
  EXPECT_EQ(ArrangeTabs(widths, 405, 20, TabFit::SameWidth)[3], (Rect{300, 0, 100, 20}));
  EXPECT_EQ(ArrangeTabs(widths, 405, 20, TabFit::OneRow)[3], (Rect{450, 0, 60, 20}));
  const std::vector<Rect> rows = ArrangeTabs(widths, 405, 20, TabFit::SeveralRows);
  EXPECT_EQ(TabAt(rows, 160, 25), 3);
  EXPECT_EQ(TabAt(rows, 310, 5), -1);
}

}  // namespace
