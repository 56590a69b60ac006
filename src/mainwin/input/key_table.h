// What a key does in the main window. The rules are a table; the window carries the answer out
// (mainwin/input/ui/key_filter.h). Key codes are virtual-key codes (foundation/ui/keys.h).
#pragma once

#include <map>
#include <string>

#include "foundation/settings.h"
#include "foundation/work/messages.h"
#include "mainwin/input/shortcuts.h"
#include "panels/model/panel_state.h"

// What has the keyboard. Editor: a field that takes every key itself, as the one that renames in place.
enum class FocusIn { List, CommandLine, Drives, QuickView, Editor, Elsewhere };

struct KeyContext {
  FocusIn focus = FocusIn::List;
  PanelView view = PanelView::Full;  // of the active panel
  bool commandLineEmpty = true;
  bool quickView = false;  // is open
  bool folderTabs = true;  // are shown
  int altSearch = kSearchByCtrlAlt;
  bool commandLineForbidden = false;
  bool typesLetter = false;  // the key does in the user's layout, whatever its code
};

enum class KeyDo {
  Pass,     // the focused widget gets the key
  Swallow,  // nobody gets it, unless a menu has that access letter
  Command,
  StartEntry,  // of the start menu, its number stands in `command`
  Escape,      // closes what is open, else clears the command line
  Space,       // selects, or goes on with the command line
  Insert,      // selects and moves down
  SelectLine,  // direction: -1 up, 1 down
  SelectPage,
  SelectToEnd,
  TreeExpand,    // direction 1: and moves down
  TreeCollapse,  // direction -1: goes to the parent of what is not expanded
  Enter,
  NameToCommandLine,  // direction 1: with its path
  FocusCommandLine,
  LeaveCommandLine,    // direction: the key goes on to the panel when the user wants that
  CommandLineHistory,  // direction: opens, moves in or closes its list; 0: opens or closes it
  OtherPanel,
  ActivePanel,
  QuickViewFocus,
  OpenMenu,
  QuickSearch,  // by the character of this key
};

struct KeyAction {
  KeyDo what = KeyDo::Pass;
  int command = 0;
  int direction = 0;
  bool byUser = false;  // the user's table names this command
  bool operator==(const KeyAction&) const = default;
};

// The user's own keys go before the built-in ones. A key that runs a command by the user's table counts as
// pressed without modifiers: they only tell it from others.
KeyAction LookUpKey(const KeyStroke& stroke, const KeyContext& context, const ShortcutTable& shortcuts = {});

// Where a typed character goes that no key rule used.
enum class TypedTo { CommandLine, LetterSearch, SearchWindow, Nowhere };
TypedTo WhereTextGoes(const KeyContext& context);

// For each command that has one, the key that runs it now ("Ctrl+F5"), to be shown beside its menu item. The
// user's keys come first.
using CommandKeys = std::map<int, std::string>;
CommandKeys KeysOfCommands(const ShortcutTable& shortcuts, const KeyContext& context);
