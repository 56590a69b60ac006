// The settings that the panels' model works by. The settings loader fills them; nobody reads a settings file
// per entry.
#pragma once

#include <string>

struct PanelOptions {
  bool sortDirsByName = true;
  int sortUpperMode = 0;   // 0 by the locale, 1 by capitals, 2 numbers by value
  bool showHidden = true;  // hidden and system entries
  bool showParentDirInRoot = false;
  bool alwaysToRoot = false;     // "d:" is the root of the drive, not its last folder
  bool zipMagic = true;          // only existing files are tried as archives
  bool markDirectories = false;  // masks, "select all" and "invert" take folders too
  bool countSpace = false;       // Space adds up the folder that it selects
  bool historyAppend = false;    // a place chosen from the history is recorded as a new one
  bool small83Names = false;     // short names in capitals are shown in small letters
  std::string noReread;          // letters of drives that are not re-read by themselves
  std::string allowedDrives;     // letters; empty: all
  std::string cdDrives;
};

// Shared by both panels and by all lists that operations make. Belongs to the window's thread; workers start
// with a copy.
PanelOptions& CurrentPanelOptions();
PanelOptions ReadPanelOptions();  // from [Configuration] of the main settings file
