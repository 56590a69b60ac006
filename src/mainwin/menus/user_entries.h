// What a button bar, the start menu and the hotlist consist of: a section of numbered entries, with the keys
// "menu1", "cmd1", "path1" and so on.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/ini_file.h"

struct UserEntry {
  std::string title = {};  // in menus "-" is a separator, "-Title" begins a submenu and "--" ends it
  std::string cmd = {}, param = {};
  std::string path = {};  // where a program starts; for "cd" the place of the other panel
  std::string icon = {};
  int iconic = 0;  // window state on other systems; only kept
  int key = 0;     // 1 to 12 are Ctrl+Alt+F1 to F12, 13 to 24 the same with Shift

  bool IsItem() const { return !title.starts_with('-'); }
  bool EndsSubmenu() const { return title == "--"; }
  bool BeginsSubmenu() const { return title.size() > 1 && !IsItem() && !EndsSubmenu(); }
  bool operator==(const UserEntry&) const = default;
};
using UserEntries = std::vector<UserEntry>;

constexpr char kStartMenu[] = "user", kHotlist[] = "DirMenu", kButtonBar[] = "Buttonbar";
// These only refuse adding: a file that holds more is read and written whole.
constexpr int kMostMenuEntries = 199, kMostButtons = 99;

// A menu ends before its first entry without a title; a bar says how many it has.
UserEntries ReadEntries(const IniFile& file, std::string_view section);
[[nodiscard]] IoError WriteEntries(IniFile file, std::string_view section, const UserEntries& entries);
// What the user has made of `before`. Another window may have changed the list since it was read: what it has
// added comes behind the rest, and what it has removed goes, unless the user has changed that, too.
[[nodiscard]] IoError WriteChanged(IniFile file, std::string_view section, const UserEntries& before,
                                   UserEntries after);

void MoveEntry(UserEntries& entries, int from, int to);
void RemoveMenuEntry(UserEntries& entries, int index);     // with the end of the submenu that it begins
void GiveKey(UserEntries& entries, int index, int key);    // and takes it from whoever had it
int MenuDepth(const UserEntries& entries, int index);      // of submenus around it
std::string WithoutLeadingDashes(std::string_view title);  // those would make a submenu of it

// %NAME% expanded; but a file or folder that really bears such a name means itself.
std::string ExpandStored(std::string_view text);
std::string StoredPath(std::string_view text);  // the same without quotes; it may be a host path
