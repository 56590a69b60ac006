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
  void
  ReadUserMenu();  // reads the start menu and the user's keys: at start and after a change of the settings

  KeyFilter Keys;
  PanelEvents Events;
  CommandLineKeeper CommandLine;
  EntryEditor Renaming;
  WheelEvents Wheel;

 private:
  TZARVANE& window_;
};
