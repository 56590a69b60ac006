// The user's own menu: section [user] of the settings file, with the keys that its entries have.
#pragma once

#include <vector>

#include "mainwin/menu_script.h"
#include "mainwin/shortcuts.h"

struct UserMenu {
  std::vector<MenuItem> items;
  std::vector<Shortcut> keys;
};
UserMenu ReadStartMenu(const IniFile& settings, const CommandNames& names);

// What entry `n` (counted from 1) is there for: a command of the program, a change of folder, a program.
void RunStartEntry(int n, const Modifiers& held);
