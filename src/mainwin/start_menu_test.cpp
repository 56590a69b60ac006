#include "mainwin/start_menu.h"

#include <gtest/gtest.h>

#include "platform/test_support.h"

class StartMenu : public PrivateFolders {};

TEST_F(StartMenu, ReadsEntriesFoldersAndKeys) {
  const Pairs user = {
      {"menu1", "-Tools"},     {"menu2", "Editor"},  {"cmd2", "ed.exe"},        {"key2", "13"},
      {"menu3", "Read again"}, {"cmd3", "cm_Again"}, {"menu4", "--"},           {"menu5", "-"},
      {"menu6", "Explorer"},   {"cmd6", "x.exe"},    {"menu8", "never reached"}};
  IniFile settings(At("settings.ini"));
  ASSERT_EQ(settings.ReplaceSection("user", user), 0);
  const UserMenu menu = ReadStartMenu(settings, CommandNames("cm_Again=540;x"));
  ASSERT_EQ(menu.items.size(), 3u);
  ASSERT_EQ(menu.items[0].items.size(), 2u);
  EXPECT_EQ(menu.items[0].items[0].entry, 2);
  EXPECT_EQ(menu.items[0].items[1].command, 540);
  EXPECT_EQ(menu.items[1].kind, MenuItem::Kind::Separator);
  EXPECT_EQ(menu.items[2].entry, 6);
  ASSERT_EQ(menu.keys.size(), 1u);
  EXPECT_EQ(KeyText(menu.keys[0].stroke), "Ctrl+Alt+Shift+F1");
  EXPECT_EQ(menu.keys[0].command, -2);
}
