// The menu bar, built from a menu script. Marks, changing captions and the keys beside the items are set each
// time a menu opens.
#pragma once

#include <QMenu>
#include <QMenuBar>
#include <functional>
#include <string>
#include <string_view>

#include "mainwin/input/key_table.h"
#include "mainwin/menus/menu_script.h"
#include "mainwin/menus/user_menu.h"

class MainMenu {
 public:
  MainMenu(QMenuBar& bar, const Menu& menu);
  std::function<CommandKeys()> Keys;

  // The user's own entries, with the commands that change them below. Not allowed: no such menu.
  void SetStartMenu(UserMenu menu, bool allowed);
  void RunStartEntry(int entry, const Modifiers& held) const;

  const Menu Items;  // as the script has them

 private:
  void Fill(QMenu& menu, const std::vector<MenuItem>& items);
  void AddPopup(QMenu& popup, const MenuItem& item);
  void ShowState(const QMenu& menu) const;
  QMenu* start_ = nullptr;
  UserMenu startMenu_;
};

// An item that runs a command with the modifiers held at the click.
QAction* AddCommand(QMenu& menu, std::string_view caption, int command);
