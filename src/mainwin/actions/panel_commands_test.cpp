#include "panels/navigation.h"

#include <gtest/gtest.h>

#include "foundation/settings.h"
#include "mainwin/actions/panel_commands.h"
#include "panels/load.h"
#include "panels/model/view_mode.h"
#include "panels/result_list.h"
#include "panels/tabs/folder_tabs.h"
#include "panels/test_support.h"
#include "platform/files/changing.h"

namespace {

class PanelWalkTest : public PanelFolders {
 protected:
  void SetUp() override {
    Make("a\\one.txt", "1");
    Make("a\\sub\\deep\\two.txt", "2");
    Make("b\\three.txt", "3");
    Show(kLeft, "a\\sub");
    Show(kRight, "b");
  }
  void TearDown() override { SetSyncDirChanges(false); }
  void Show(Side side, const char* folder) { LoadPanelPath(side, {.path = At(folder)}); }
  // "folder cursor" of a panel, below the test's folder.
  std::string Shown(Side side) {
    const std::string path = Panel(side).GetPanelFullPath(), root = At() + "\\";
    const tfileitem* item = Panel(side).CursorItem();
    return (path.starts_with(root) ? path.substr(root.size()) : path) + " " + (item ? item->Name : "");
  }
};

}  // namespace

TEST_F(PanelWalkTest, GoesUpAndLeadsTheOtherPanel) {
  GoToParent(kLeft);
  EXPECT_EQ(Shown(kLeft), "a\\ sub");
  GoToParent(kLeft);
  EXPECT_EQ(Shown(kLeft), " a");
  Show(kLeft, "a\\sub");
  SetSyncDirChanges(true);
  GoToParent(kLeft);
  EXPECT_EQ(Shown(kLeft), "a\\ sub");
  EXPECT_EQ(Shown(kRight), " b");
  GoToRoot(kRight);
  EXPECT_EQ(Panel(kLeft).GetPanelFullPath(), "c:\\");
  GoToParent(kLeft);
  EXPECT_EQ(Panel(kLeft).GetPanelFullPath(), "c:\\") << "nothing lies above a root";
}

TEST_F(PanelWalkTest, BringsBothPanelsTogether) {
  Panel(kLeft).SetCursorToName("deep");
  Panel(kRight).SetCursorToName("three.txt");
  Panel(kRight).SetAll(true);
  ExchangePanels();
  EXPECT_EQ(Shown(kLeft), "b\\ three.txt");
  EXPECT_EQ(Panel(kLeft).SelectedCount(), 1);
  EXPECT_EQ(Shown(kRight), "a\\sub\\ deep");
  TargetEqualsSource();
  EXPECT_EQ(Panel(kRight).GetPanelFullPath(), Panel(kLeft).GetPanelFullPath());

  Show(kLeft, "a");
  Panel(kLeft).SetCursorToName("sub");
  OpenInOtherPanel(kLeft);
  EXPECT_EQ(Shown(kRight), "a\\sub\\ ..");
  Panel(kLeft).SetCursorToName("one.txt");
  OpenInOtherPanel(kLeft);
  EXPECT_EQ(Shown(kRight), "a\\ ..");
  ToggleBranchView(kLeft);
  Panel(kLeft).SetCursorToName("sub\\deep\\two.txt");
  OpenInOtherPanel(kLeft);
  EXPECT_EQ(Shown(kRight), "a\\sub\\deep\\ ..");
}

TEST_F(PanelWalkTest, SearchResultsStayUntilTheUserGoesElsewhere) {
  tfilecollection found;
  for (const char* name : {"a\\one.txt", "a\\sub\\deep\\two.txt", "b\\three.txt"})
    found.Insert(std::make_unique<tsearchfileitem>(FileData{.Name = At(name)}));
  ShowResultsInPanel(kLeft, std::move(found));
  SetActivePanel(kLeft);
  Panel(kLeft).SetCursorToName(At("b\\three.txt"));
  ASSERT_EQ(Remove(At("a\\one.txt")), 0);
  RereadCurrentPanel();
  FinishSwitch(kLeft, ShowBriefView(Panel(kLeft)));
  EXPECT_EQ(Panel(kLeft).List().Count(), 2);
  EXPECT_EQ(Panel(kLeft).CursorItem()->Name, At("b\\three.txt"));
  OpenParent(kLeft);
  EXPECT_EQ(Shown(kLeft), "a\\sub\\ ..");
  EXPECT_EQ(Panel(kLeft).view, PanelView::Brief);
}

TEST_F(PanelWalkTest, StaysInALockedTab) {
  ChangeSettingsUnsaved([](Settings& settings) { settings.tabEnterDirChange = 0; });
  ToggleTabLock(kLeft, 0);
  GoToParent(kLeft);
  EXPECT_EQ(Shown(kLeft), "a\\sub\\ ..");
  ToggleTabLock(kLeft, 0);
}

TEST_F(PanelWalkTest, ComesBackFromCommentsToTheSameList) {
  ToggleBranchView(kLeft);
  Panel(kLeft).SetCursorToName("deep\\two.txt");
  Panel(kLeft).SetAll(true);
  for (int i = 0; i < 2; ++i) {
    Make("a\\sub\\" + std::to_string(i), "new");
    FinishSwitch(kLeft, ToggleCommentsView(Panel(kLeft)));
    EXPECT_TRUE(Panel(kLeft).branchView);
    EXPECT_EQ(Shown(kLeft), "a\\sub\\ deep\\two.txt");
    EXPECT_EQ(Panel(kLeft).SelectedCount(), 1);
  }
}
