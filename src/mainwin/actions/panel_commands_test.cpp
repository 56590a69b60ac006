#include "panels/navigation.h"

#include <gtest/gtest.h>

#include "mainwin/actions/panel_commands.h"
#include "panels/load.h"
#include "panels/test_support.h"

namespace {

class PanelWalkTest : public PanelFolders {
 protected:
  void SetUp() override {
    Make("a\\one.txt", "1");
    Make("a\\sub\\deep\\two.txt", "2");
    Make("b\\three.txt", "3");
    Show(1, "a\\sub");
    Show(0, "b");
  }
  void TearDown() override { SetSyncDirChanges(false); }
  void Show(int side, const char* folder) { LoadPanelPath(side, {.path = At(folder)}); }
  // "folder cursor" of a panel, below the test's folder.
  std::string Shown(int side) {
    const std::string path = Panel(side).GetPanelFullPath(), root = At() + "\\";
    const tfileitem* item = Panel(side).CursorItem();
    return (path.starts_with(root) ? path.substr(root.size()) : path) + " " + (item ? item->Name : "");
  }
};

}  // namespace

TEST_F(PanelWalkTest, GoesUpAndLeadsTheOtherPanel) {
  GoToParent(1);
  EXPECT_EQ(Shown(1), "a\\ sub");
  GoToParent(1);
  EXPECT_EQ(Shown(1), " a");
  Show(1, "a\\sub");
  SetSyncDirChanges(true);
  GoToParent(1);
  EXPECT_EQ(Shown(1), "a\\ sub");
  EXPECT_EQ(Shown(0), " b");
  GoToRoot(0);
  EXPECT_EQ(Panel(1).GetPanelFullPath(), "c:\\");
  GoToParent(1);
  EXPECT_EQ(Panel(1).GetPanelFullPath(), "c:\\") << "nothing lies above a root";
}

TEST_F(PanelWalkTest, BringsBothPanelsTogether) {
  Panel(1).SetCursorToName("deep");
  Panel(0).SetCursorToName("three.txt");
  Panel(0).SetAll(true);
  ExchangePanels();
  EXPECT_EQ(Shown(1), "b\\ three.txt");
  EXPECT_EQ(Panel(1).Count(), 1);
  EXPECT_EQ(Shown(0), "a\\sub\\ deep");
  TargetEqualsSource();
  EXPECT_EQ(Panel(0).GetPanelFullPath(), Panel(1).GetPanelFullPath());

  Show(1, "a");
  Panel(1).SetCursorToName("sub");
  OpenInOtherPanel(1);
  EXPECT_EQ(Shown(0), "a\\sub\\ ..");
  Panel(1).SetCursorToName("one.txt");
  OpenInOtherPanel(1);
  EXPECT_EQ(Shown(0), "a\\ ..");
}

TEST_F(PanelWalkTest, StaysInALockedTab) {
  SetMayLeavePlace([](int side) { return side == 0; });
  GoToParent(1);
  EXPECT_EQ(Shown(1), "a\\sub\\ ..");
  SetMayLeavePlace(nullptr);
}

TEST_F(PanelWalkTest, ComesBackFromCommentsToTheSameList) {
  ToggleBranchView(1);
  Panel(1).SetCursorToName("deep\\two.txt");
  Panel(1).SetAll(true);
  for (int i = 0; i < 2; ++i) {
    Make("a\\sub\\" + std::to_string(i), "new");
    FinishSwitch(1, ToggleCommentsView(Panel(1)));
    EXPECT_TRUE(Panel(1).branchView);
    EXPECT_EQ(Shown(1), "a\\sub\\ deep\\two.txt");
    EXPECT_EQ(Panel(1).Count(), 1);
  }
}
