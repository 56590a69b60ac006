// Runs an entry of a button bar, the start menu or the hotlist that is no command of the program: a change of
// folder, a keyword such as OPENTABS, a program or a document.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "mainwin/menus/user_entries.h"
#include "panels/model/location.h"

struct EntryUse {
  bool dropped = false;  // files were dropped on it
  bool newTab = false;   // for "cd"
};
void RunBarEntry(const UserEntry& entry, const EntryUse& use = {});

// Where "cd" leads: c:\docs\*.txt names a folder and what to show of it.
struct StoredPlace {
  Location place;
  std::string mask;
};
std::optional<StoredPlace> PlaceOfCommand(std::string_view cmd);  // empty for commands other than "cd"
