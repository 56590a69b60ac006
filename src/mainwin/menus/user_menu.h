// Menus that users make themselves: the start menu, with keys for its entries, and the hotlist of folders.
// Each is a section of the settings file with the keys "menu1", "cmd1", "path1" and so on.
#pragma once

#include <string_view>
#include <vector>

#include "mainwin/input/shortcuts.h"
#include "mainwin/menus/menu_script.h"

constexpr char kStartMenu[] = "user", kHotlist[] = "DirMenu";

struct UserMenu {
  std::vector<MenuItem> items;
  std::vector<Shortcut> keys;
};
UserMenu ReadUserMenu(std::string_view section, const IniFile& settings, const CommandNames& names);

// What entry `n` (counted from 1) is there for: a command of the program, a change of folder in one panel or
// both, a program.
void RunUserEntry(std::string_view section, int n, const Modifiers& held);

// The place of the active panel in the hotlist.
int FindInHotlist(const IniFile& settings, std::string_view place);  // its entry, 0: it is not there
// `target`: of the other panel, "" for none.
[[nodiscard]] IoError AddToHotlist(IniFile settings, std::string_view title, std::string_view place,
                                   std::string_view target);
[[nodiscard]] IoError RemoveFromHotlist(IniFile settings, int n);  // later entries move up
