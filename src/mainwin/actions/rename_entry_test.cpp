#include "mainwin/actions/rename_entry.h"

#include <gtest/gtest.h>

#include "foundation/files/look_up.h"
#include "panels/load.h"
#include "panels/test_support.h"
#include "panels/tree/tree_panel.h"
#include "platform/files/changing.h"
#include "platform/paths.h"

TEST(RenameEntry, TakesNamesPatternsAndPaths) {
  const struct {
    const char* typed;
    const char* target;
  } cases[] = {
      {"new.txt", "c:\\a\\new.txt"}, {"*.bak", "c:\\a\\old.bak"},    {"..", "c:\\old.txt"},
      {"sub\\x", "c:\\a\\sub\\x"},   {"d:\\b\\*.c", "d:\\b\\old.c"}, {"..\\y.txt", "c:\\y.txt"},
  };
  for (const auto& c : cases) EXPECT_EQ(RenameTarget("c:\\a\\old.txt", c.typed), c.target) << c.typed;
  // What the editor was given stands beside what was typed.
  EXPECT_EQ(RenameTarget("c:\\a\\old.txt", "1: " + NameFromHost("Who?.mp3")),
            "c:\\a\\" + NameFromHost("1: Who?.mp3"));
  EXPECT_EQ(RenameTarget("c:\\a\\old.txt", "/b/" + NameFromHost("1:2")), "c:\\b\\" + NameFromHost("1:2"));
}

class RenameEntryFiles : public PanelFolders {};

TEST_F(RenameEntryFiles, RenamesOnDiskAndKeepsTheCursorOnIt) {
  Make("a\\old.txt", "text");
  Make("a\\sub\\x", "");
  for (const Side side : kSides) LoadPanelPath(side, {.path = At("a")});
  ASSERT_TRUE(Panel(kLeft).SetCursorToName("old.txt"));
  EXPECT_TRUE(RenameCursorEntry(kLeft, "9: \"why\".txt"));
  EXPECT_EQ(Panel(kLeft).CursorItem()->LastPart(),
            Panel(kRight).List()[Panel(kLeft).rows.Cursor()].LastPart());
  EXPECT_TRUE(RenameCursorEntry(kLeft, "new.txt"));
  EXPECT_EQ(Contents("a\\new.txt"), "text");
  EXPECT_EQ(Panel(kLeft).CursorItem()->Name, "new.txt");
  EXPECT_TRUE(RenameCursorEntry(kLeft, "sub")) << "into the folder";
  EXPECT_EQ(Contents("a\\sub\\new.txt"), "text");
}

TEST_F(RenameEntryFiles, AnotherFolderInItsPlaceIsLeftAlone) {
  for (const char* name : {"a\\old", "foreign\\old"}) Make(name);
  LoadPanelPath(kLeft, {.path = At("a")});
  ASSERT_TRUE(Panel(kLeft).SetCursorToName("old"));
  SeenFolders seen;
  seen.Note(At("a"));
  ASSERT_EQ(Rename(At("a"), At("aside")) + Rename(At("foreign"), At("a")), 0);
  host->Answer(kOk);
  EXPECT_FALSE(RenameCursorEntry(kLeft, "new", seen));
  EXPECT_TRUE(PathExists(At("a\\old")));
}

TEST_F(RenameEntryFiles, BranchViewsAndTreesFollow) {
  Make("a\\sub\\old.txt", "");
  Make("a\\sub\\other.txt", "");
  PanelState &left = Panel(kLeft), &right = Panel(kRight);
  for (const bool branchView : {false, true})
    for (const Side side : kSides) LoadPanelPath(side, {.path = At("a")}, {.branchView = branchView});
  ASSERT_TRUE(left.SetCursorToName("sub\\old.txt"));
  EXPECT_TRUE(RenameCursorEntry(kLeft, "z.txt"));
  EXPECT_EQ(left.CursorItem()->Name, "sub\\z.txt");

  LoadPanelPath(kLeft, {.path = At("a\\sub")});
  ASSERT_TRUE(left.SetCursorToName("z.txt"));
  EXPECT_TRUE(RenameCursorEntry(kLeft, "new.txt"));
  EXPECT_GE(right.List().FindItemExact("sub\\new.txt"), 0) << "in the other panel";

  left.view = PanelView::Tree;
  LoadPanelPath(kLeft, {.path = At("a")});
  ShowPathInTreePanel(At("a\\sub"), kLeft);
  EXPECT_TRUE(RenameCursorEntry(kLeft, "dir"));
  EXPECT_EQ(left.CursorItem()->LastPart(), "dir");
  EXPECT_GE(right.List().FindItemExact("dir\\new.txt"), 0);
}
