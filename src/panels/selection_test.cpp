#include "panels/selection.h"
#include "panels/folder_sizes.h"
#include "panels/name_lists.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "foundation/settings.h"
#include "foundation/test_support.h"
#include "foundation/work/messages.h"
#include "panels/load.h"
#include "panels/test_support.h"
#include "platform/clock.h"
#include "platform/paths.h"

namespace {

class SelectionTest : public PanelFolders {
 protected:
  SelectionTest() {
    Make("f\\a.txt", "one");
    Make("f\\b.TXT", "two");
    Make("f\\c;d.doc x", "one");
    Make("f\\doc x", "");
    Make("f\\readme", "");
    Make("f\\sub.txt\\inner", "12345");
    LoadPanelPath(kLeft, {.path = At("f")});
  }

  std::string Selected() {
    std::string names;
    for (const std::string& name : panel.SelectedNames()) names += (names.empty() ? "" : "|") + name;
    return names;
  }
  void TakeFolders() {
    Settings settings;
    settings.markDirectories = true;
    SetSettingsForTests(settings);
  }
  void CursorTo(const char* name) { ASSERT_TRUE(panel.SetCursorToName(name)); }

  PanelState& panel = Panel(kLeft);
};

}  // namespace

TEST_F(SelectionTest, TakesMasksExtensionsAndExpressions) {
  EXPECT_EQ(SelectByMask(panel, "*.txt", true), 2);
  EXPECT_EQ(Selected(), "a.txt|b.TXT");
  EXPECT_EQ(SelectByMask(panel, "*.txt", true), 2);  // they match, although nothing changes
  TakeFolders();
  EXPECT_EQ(SelectByMask(panel, "*", true), 6);
  EXPECT_FALSE(panel.Has(0));  // ".."
  SetSettingsForTests({});
  EXPECT_EQ(SelectByMask(panel, "*", false), 6);  // unselecting takes folders in any case

  CursorTo("c;d.doc x");
  EXPECT_EQ(SelectByExtension(panel, true), 1);
  EXPECT_EQ(Selected(), "c;d.doc x");
  CursorTo("readme");
  SelectByExtension(panel, true);
  EXPECT_EQ(Selected(), "c;d.doc x|doc x|readme");
  panel.SetAll(false);
  EXPECT_EQ(SelectByMask(panel, "<^[ab]\\.", true), 2);
}

TEST_F(SelectionTest, InvertsAndRemembers) {
  SelectByMask(panel, "*.txt", true);
  InvertSelection(panel);
  EXPECT_EQ(Selected(), "c;d.doc x|doc x|readme");
  UnselectAllFiles(panel);
  EXPECT_EQ(Selected(), "");
  panel.RestoreRememberedSelection();
  EXPECT_EQ(Selected(), "c;d.doc x|doc x|readme");
  SelectAllFiles(panel);
  EXPECT_EQ(panel.SelectedCount(), 5);
}

TEST_F(SelectionTest, GoesThroughNameLists) {
  TakeFolders();
  SelectByMask(panel, "*.txt", true);
  EXPECT_EQ(NamesAsText(panel, NameList::Names), "sub.txt/\na.txt\nb.TXT");
  std::string paths = NamesAsText(panel, NameList::Paths);
  EXPECT_EQ(paths, HostAt("f/sub.txt") + "/\n" + HostAt("f/a.txt") + "\n" + HostAt("f/b.TXT"));
  EXPECT_EQ(PanelPathAsText(panel), HostAt("f"));
  SelectFromText(panel, paths);
  EXPECT_EQ(Selected(), "sub.txt|a.txt|b.TXT");

  ScriptedHost host;
  EXPECT_TRUE(SaveSelectionToFile(host, panel, At("list")));
  panel.SetAll(false);
  EXPECT_TRUE(LoadSelectionFromFile(panel, At("list")));
  EXPECT_EQ(Selected(), "sub.txt|a.txt|b.TXT");
  host.Answer(kOk);
  EXPECT_FALSE(SaveSelectionToFile(host, panel, At("none\\list")));
  EXPECT_EQ(host.Questions().size(), 1u);
  if (geteuid() == 0) {  // who may give files away
    ASSERT_EQ(symlink("private", HostAt("link").c_str()) + lchown(HostAt("link").c_str(), 1234, 1234), 0);
    host.Answer(kOk);
    EXPECT_FALSE(SaveSelectionToFile(host, panel, At("link"))) << "another user's link";
    EXPECT_EQ(Contents("private"), "<missing>");
  }

  SelectFromText(panel, "readme\\\r\n*.doc*\nsub.txt\n\nREADME");
  EXPECT_EQ(Selected(), "c;d.doc x|readme");  // folders only by lines that name folders
}

// What the program's own paths cannot hold is what users type and what stands in lists.
TEST_F(SelectionTest, KnowsNamesAsUsersSeeThem) {
  for (const char* name : {"q:1", "q?2", "q\n3", "q22"}) Make("f\\" + NameFromHost(name), "x");
  RereadPanel(kLeft);
  EXPECT_EQ(SelectByMask(panel, "q:*", true), 1);
  EXPECT_EQ(SelectByMask(panel, "q?2", false), 2);
  EXPECT_EQ(SelectByMask(panel, "q*", true), 4);
  panel.SetAll(false);
  for (const char* name : {"q:1", "q?2", "q\n3"}) {
    CursorTo(NameFromHost(name).c_str());
    for (NameList list : {NameList::Names, NameList::Paths}) {
      SelectFromText(panel, NamesAsText(panel, list));
      EXPECT_EQ(Selected(), NameFromHost(name)) << name;
      panel.SetAll(false);
    }
  }
}

TEST_F(SelectionTest, CountsTheFolderUnderTheCursor) {
  CursorTo("sub.txt");
  CountFolderUnderCursor(kLeft);
  for (int i = 0; i < 500 && panel.List().SizeSum() == 9; i++) Sleep(10), ShowFolderSizes();
  EXPECT_EQ(panel.CursorItem()->Size, 5);
  EXPECT_EQ(panel.List().SizeSum(), 9 + 5);
}
