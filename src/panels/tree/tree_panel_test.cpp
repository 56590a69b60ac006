#include "panels/tree/tree_panel.h"

#include "foundation/settings.h"
#include "panels/load.h"
#include "panels/model/view_mode.h"
#include "panels/place_provider.h"
#include "panels/test_support.h"
#include "panels/tree/tree_cache.h"
#include "platform/drives/drive_map.h"
#include "platform/files/contents.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

namespace {

// Drive E: is the test's own folder, so that its tree is a small one.
class TreePanel : public PanelFolders {
 protected:
  TreePanel() {
    MakeFolder("drive\\a\\b\\c");
    MakeFolder("drive\\a\\[d]");
    MakeFolder("drive\\z");
    const std::string map = KnownDir(Known::Settings) + "\\drives.ini";
    EXPECT_EQ(ReplaceContents(map, "[Drives]\ne=" + HostAt("drive") + "\n"), 0);
    RefreshDriveMap();
    panel.rows.SetColumnWidth(0);
    panel.rows.SetRowHeight(16);
    panel.rows.SetWindow(100, 16 * 10, 0);
    panel.SetPath({.path = "e:\\a"});
    other.SetPath({.path = "e:\\a\\b"});
    EXPECT_TRUE(ShowTreeView(panel, other).load);
  }
  std::string Names() {
    std::string names;
    for (const FileItemPtr& item : panel.List()) names += item->Name + " ";
    return names;
  }
  std::string Cursor() { return panel.CursorItem()->Name; }

  PanelState& panel = Panel(kLeft);
  PanelState& other = Panel(kRight);
};

TEST_F(TreePanel, ReadsEachLevelWhenItIsExpanded) {
  RereadPanel(kLeft);
  EXPECT_EQ(panel.location.path, "e:\\");
  EXPECT_EQ(Names(), ".\\. a z ");
  EXPECT_TRUE(PanelTreeRow(kLeft, 1).hidden);
  ShowPathInTreePanel("e:\\a\\b\\", kLeft);
  EXPECT_EQ(Names(), ".\\. a a\\[d] a\\b z ");
  EXPECT_EQ(Cursor(), "a\\b");
  EXPECT_EQ(panel.AppendTreeCursorDir(panel.GetPanelDir()), "e:\\a\\b\\");

  ASSERT_EQ(RemoveDir("e:\\a\\[d]"), 0);
  MakeFolder("drive\\a\\new");
  RereadPanel(kLeft);
  EXPECT_EQ(Names(), ".\\. a a\\b a\\new z ");
  EXPECT_EQ(Cursor(), "a\\b");
  EXPECT_EQ(panel.CursorItem()->Marks, mark::kOpened);

  panel.rows.SetCursor(1);
  EXPECT_TRUE(CollapsePanelTreeItem(kLeft));
  EXPECT_FALSE(CollapsePanelTreeItem(kLeft));
  EXPECT_EQ(Names(), ".\\. a z ");
  ExpandPanelTreeItem(kLeft);
  ExpandPanelTreeItem(kLeft);
  EXPECT_EQ(Names(), ".\\. a a\\b a\\new z ");
  EXPECT_EQ(panel.List()[2].Marks, mark::kOpened);
  ShowPathInTreePanel("e:\\gone\\x", kLeft);
  EXPECT_EQ(Cursor(), ".\\.");
}

TEST_F(TreePanel, FollowsTheOtherPanel) {
  RereadPanel(kLeft);
  LoadPanelPath(kRight, {.path = "e:\\a\\b\\c"});
  EXPECT_EQ(Cursor(), "a\\b\\c");
  GoToTreeParent(kLeft);
  EXPECT_EQ(Cursor(), "a\\b");
  RereadPanel(kRight);  // no other folder, so the cursor stays
  EXPECT_EQ(Cursor(), "a\\b");
  ToggleTreeItem(kLeft);
  EXPECT_EQ(Names(), ".\\. a a\\[d] a\\b z ");
  ToggleTreeItem(kLeft);
  EXPECT_EQ(Names(), ".\\. a a\\[d] a\\b a\\b\\c z ");
  EXPECT_FALSE(LoadPanelPath(kLeft, {.path = "x:\\"}, {.quiet = true}));  // there is no such drive
  EXPECT_NE(panel.view, PanelView::Tree);
}

TEST_F(TreePanel, ScrollsToNewSubfolders) {
  for (int i = 10; i < 18; ++i) MakeFolder("drive\\z\\" + std::to_string(i));
  RereadPanel(kLeft);
  panel.rows.SetCursor(2);
  ExpandPanelTreeItem(kLeft);
  EXPECT_EQ(panel.rows.Top(), 1);  // eight more below the third row
  for (int i = 20; i < 40; ++i) MakeFolder("drive\\z\\" + std::to_string(i));
  ExpandPanelTreeItem(kLeft);
  EXPECT_EQ(panel.rows.Top(), 2);
}

TEST_F(TreePanel, ShowsTheWholeDriveInTheOldStyle) {
  Settings settings;
  settings.oldStyleTree = true;
  SetSettingsForTests(settings);
  RereadPanel(kLeft);
  EXPECT_EQ(Names(), ".\\. a a\\[d] a\\b a\\b\\c z ");
  EXPECT_TRUE(LoadTreeCache("e:"));

  MakeFolder("drive\\unknown");  // not told to anybody
  MakeFolder("drive\\told");
  NoteCreatedDir("e:\\told");
  UpdateTreeCaches();
  RereadPanel(kLeft);
  EXPECT_EQ(Names(), ".\\. a a\\[d] a\\b a\\b\\c told z ");
  panel.listing = Listing::Stale;
  RereadPanel(kLeft);
  EXPECT_EQ(Names(), ".\\. a a\\[d] a\\b a\\b\\c told unknown z ");

  MakeFolder("drive\\x");
  DeleteTreeCache("e:\\");
  RereadPanel(kLeft);
  EXPECT_EQ(Names(), ".\\. a a\\[d] a\\b a\\b\\c told unknown x z ") << "without a cache it scans";
}

TEST_F(TreePanel, ReadingAgainOnTheUsersWishDropsTheCache) {
  SaveTreeCache("e:\\", {"gone"});
  SetActivePanel(kLeft);
  RereadCurrentPanel();
  EXPECT_FALSE(LoadTreeCache("e:\\"));
}

}  // namespace
