// What a key does in the main window. The rules are a table; the window carries the answer out
// (mainwin/input/ui/key_filter.h). Key codes are virtual-key codes (foundation/ui/keys.h).
#pragma once

#include <map>
#include <string>

#include "foundation/settings.h"
#include "foundation/work/messages.h"
#include "mainwin/input/shortcuts.h"
#include "panels/model/panel_state.h"

// Which part of the window has the keyboard. Editor is a field that takes every key itself, such as the one
// that renames in place.
enum class FocusIn { List, CommandLine, Drives, QuickView, Editor, MenuBar, Elsewhere };

struct KeyContext {
  FocusIn focus = FocusIn::List;
  PanelView view = PanelView::Full;  // of the active panel
  bool commandLineEmpty = true;
  bool quickView = false;  // is open
  bool folderTabs = true;  // are shown
  int altSearch = kSearchByCtrlAlt;
  bool commandLineForbidden = false;
  bool typesLetter = false;  // the key types a character in the user's keyboard layout
};

enum class KeyDo {
  Pass,     // the focused widget gets the key
  Swallow,  // nobody gets it, unless a menu has that access letter
  Command,
  StartEntry,  // runs an entry of the start menu; `command` is its number
  Escape,      // closes the quick view or a tip, else clears the command line
  Space,       // selects the entry, or types a blank when the command line has text
  Insert,      // selects the entry and moves down
  SelectLine,  // direction: -1 up, 1 down
  SelectPage,
  SelectToEnd,
  TreeExpand,    // direction 1: a folder that is expanded moves the cursor down
  TreeCollapse,  // direction -1: a folder that is not expanded moves the cursor to its parent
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

// The user's own keys come before the built-in ones. A command that one of them runs gets no modifiers, which
// would change what it does: with Shift, "Copy" copies in the same panel.
KeyAction LookUpKey(const KeyStroke& stroke, const KeyContext& context, const ShortcutTable& shortcuts = {});

// Where a typed character goes when LookUpKey has no use for its key.
enum class TypedTo { CommandLine, LetterSearch, SearchWindow, Nowhere };
TypedTo WhereTextGoes(const KeyContext& context);

// The key of each command that has one ("Ctrl+F5"), to be shown in menus. Of several keys the user's own
// counts.
using CommandKeys = std::map<int, std::string>;
CommandKeys KeysOfCommands(const ShortcutTable& shortcuts, const KeyContext& context);
