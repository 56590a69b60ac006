// Connects keys, mouse, menus and commands to the main window. One object, made at start after the window.
#pragma once

#include "mainwin/actions/ui/command_line.h"
#include "mainwin/actions/ui/entry_editor.h"
#include "mainwin/input/ui/key_filter.h"
#include "mainwin/input/ui/panel_events.h"
#include "mainwin/input/ui/wheel_events.h"

class TZARVANE;

class UserInput {
 public:
  explicit UserInput(TZARVANE& window);
  void ReadUserMenu();  // the start menu and all keys of the user, at start and after changes of the settings

  KeyFilter Keys;
  PanelEvents Events;
  CommandLineKeeper CommandLine;
  EntryEditor Renaming;
  WheelEvents Wheel;

 private:
  TZARVANE& window_;
};
