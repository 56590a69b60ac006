// Menus that users make themselves: the start menu, with keys for its entries, and the hotlist of folders.
// Each is a section of the settings file.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "commands/command_names.h"
#include "mainwin/input/shortcuts.h"
#include "mainwin/menus/menu_script.h"
#include "mainwin/menus/user_entries.h"
#include "panels/model/location.h"

struct UserMenu {
  UserEntries entries;  // what the numbers of items and keys mean, whatever the settings hold by now
  std::vector<MenuItem> items;
  std::vector<Shortcut> keys;
};
UserMenu MakeUserMenu(UserEntries entries, const CommandNames& names);

constexpr int kEntryKeys = 24;
std::string EntryKeyText(int key);  // "CTRL+ALT+F1"; "" for none

// Entry `n`, counted from 1: a command of the program, or whatever RunBarEntry makes of it.
void RunUserEntry(const UserEntries& entries, int n, const Modifiers& held, bool hotlist = false);

// A place as the hotlist keeps it: of an archive its top, of a connection its address.
std::string HotlistPath(const Location& place);
std::string ProposedTitle(const Location& place);
int FindInHotlist(const UserEntries& hotlist, const Location& place);  // its entry from 1; 0: it is not there
