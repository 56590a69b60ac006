// The menu of the main window as a tree, read from a menu script: the built-in one (resources/menu.mnu, which
// shows the format) or the user's own.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "commands/command_names.h"

struct MenuItem {
  enum class Kind { Command, Popup, Separator, StartMenu };  // StartMenu: the user's entries go below it
  Kind kind = Kind::Command;
  std::string caption;  // "&" marks the access letter; a key to be shown stands behind a tab
  int command = 0;
  int entry = 0;  // its number in a menu of the user; without a command it is run itself
  bool enabled = true;
  std::vector<MenuItem> items;
};
using Menu = std::vector<MenuItem>;

// Called for each mistake in the script. True: read on without that line. False: the script is not used.
using MenuScriptError = std::function<bool(const std::string& message)>;

std::optional<Menu> ReadMenuScript(std::string_view script, const CommandNames& names,
                                   const MenuScriptError& goOn);

Menu BuiltInMenu();
std::string MenuScriptPath(std::string_view name);  // a relative one lies in the folder of the languages
std::string MenuScriptPath();                       // as the settings name it; "" when the user has none
// The user's menu. Nothing when he has none, when the command names cannot be read, or when `goOn` refused:
// the built-in menu then stays.
std::optional<Menu> LoadMenuScript(const MenuScriptError& goOn);
