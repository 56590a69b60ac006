#include "mainwin/menus/user_menu.h"

#include <gtest/gtest.h>

#include "commands/command_ids.h"
#include "foundation/settings.h"
#include "panels/load.h"
#include "panels/test_support.h"

class UserMenus : public PanelFolders {};

TEST_F(UserMenus, ReadsEntriesFoldersAndKeys) {
  const Pairs user = {
      {"menu1", "-Tools"},     {"menu2", "Editor"},  {"cmd2", "ed.exe"},        {"key2", "13"},
      {"menu3", "Read again"}, {"cmd3", "cm_Again"}, {"menu4", "--"},           {"menu5", "-"},
      {"menu6", "Explorer"},   {"cmd6", "x.exe"},    {"menu8", "never reached"}};
  IniFile settings(At("settings.ini"));
  ASSERT_EQ(settings.ReplaceSection("user", user), 0);
  const UserMenu menu = ReadUserMenu(kStartMenu, settings, CommandNames("cm_Again=540;x"));
  ASSERT_EQ(menu.items.size(), 3u);
  ASSERT_EQ(menu.items[0].items.size(), 2u);
  EXPECT_EQ(menu.items[0].items[0].entry, 2);
  EXPECT_EQ(menu.items[0].items[1].command, cm_ReReadPanel);
  EXPECT_EQ(menu.items[1].kind, MenuItem::Kind::Separator);
  EXPECT_EQ(menu.items[2].entry, 6);
  ASSERT_EQ(menu.keys.size(), 1u);
  EXPECT_EQ(KeyText(menu.keys[0].stroke), "Ctrl+Alt+Shift+F1");
  EXPECT_EQ(menu.keys[0].command, -2);
}

TEST_F(UserMenus, TheHotlistKeepsFoldersAndLeadsToThem) {
  Make("a\\x", "");
  Make("b\\y.txt", "");
  Make("b\\z.c", "");
  IniFile settings = MainSettings();
  ASSERT_EQ(AddToHotlist(settings, "one", At("a"), ""), 0);
  ASSERT_EQ(AddToHotlist(settings, "two", At("b") + "\\*.txt", At("a")), 0);
  ASSERT_EQ(AddToHotlist(settings, "three", "c:\\", ""), 0);
  EXPECT_EQ(FindInHotlist(settings, At("a") + "\\"), 1);
  EXPECT_EQ(FindInHotlist(settings, At("b")), 2) << "with whatever mask";
  ASSERT_EQ(RemoveFromHotlist(settings, 1), 0);
  EXPECT_EQ(FindInHotlist(settings, At("a")), 0);
  EXPECT_EQ(FindInHotlist(settings, "c:\\"), 2);
  EXPECT_EQ(ReadUserMenu(kHotlist, settings, {}).items.size(), 2u);

  RunUserEntry(kHotlist, 1, {});
  EXPECT_EQ(Panel(kLeft).GetPanelPathCaption(), At("b") + "\\*.txt");
  EXPECT_EQ(Panel(kLeft).List().Count(), 2);
  EXPECT_EQ(Panel(kRight).GetPanelDir(), At("a") + "\\");
}
