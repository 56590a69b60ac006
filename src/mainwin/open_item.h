// Enter, a double click and the command "open": what happens with the entry under the cursor of a panel.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "foundation/messages.h"
#include "panels/model/panel_state.h"

constexpr int kStartNoPrograms = 0x80;  // bit of the setting restrictInterface

struct OpenOptions {
  Modifiers modifiers = {};
  bool asArchive = false;  // a file counts as an archive, whatever its name and the settings say
  int archiveType = 0;     // of that archive; 0: found out by its contents
  bool infoOnly = false;   // a packed file shows its information
};

// What a look at a local file has told.
struct OpenFacts {
  bool exists = true;
  int archiveType = 0;
  bool program = false;
  bool opener = false;        // some program opens such files
  bool openerIsOwn = false;   // and it is not just the text editor that takes every text
  std::string storedCommand;  // from the user's [Extensions]
  bool operator==(const OpenFacts&) const = default;
};
OpenFacts LookAtFile(std::string_view path, const OpenOptions& options = {});  // in a worker

enum class OpenDo {
  Nothing,
  Beep,
  NotSupported,   // its subsystem is not there
  Load,           // `place` in this panel; afterwards the cursor goes to `cursor`
  LoadOther,      // a tree shows its folder in the other panel
  Command,        // `command`, then the cursor goes to `cursor`
  Document,       // `path` by the program for its type
  Program,        // `path`
  InTerminal,     // `path`, in a terminal that stays open
  StoredCommand,  // `text` with `path`
  OpenWith,       // `path` by a program that the user chooses
  Packed,         // a file in an archive: unpack and open
  PackedArchive,  // an archive in an archive: unpack and enter
  BadArchive,     // says so
};

struct OpenAction {
  OpenDo what = OpenDo::Nothing;
  Location place = {};
  std::string path = {}, cursor = {}, text = {};
  int command = 0;
  bool operator==(const OpenAction&) const = default;
};

// Whether the decision needs a look at the file.
bool NeedsFacts(const PanelState& panel, const tfileitem& entry);
OpenAction DecideOpen(const PanelState& panel, const tfileitem& entry, const OpenFacts& facts,
                      const OpenOptions& options = {});

void OpenCursorItem(int side, const OpenOptions& options = {});
void EnterCursorArchive(const Modifiers& modifiers = {});  // nothing for what is neither archive nor folder
void PrintFileByAssociation(std::string_view name);  // a file of the active panel

// Lets the user choose a program for a file; false when there is none to choose from. Set by the window.
void SetOpenWith(std::function<bool(const std::string& path)> choose);
