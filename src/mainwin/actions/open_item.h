// Enter, a double click and the command "open": what happens with the entry under the cursor of a panel.
// Three steps, of which only the first is slow and only the last changes anything:
//
//   LookAtFile (in a worker) -> DecideOpen (a pure function) -> OpenCursorItem carries the answer out
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "foundation/work/messages.h"
#include "panels/model/panel_state.h"

struct OpenOptions {
  Modifiers modifiers = {};
  bool asArchive = false;  // a file counts as an archive, whatever its name and the settings say
  int archiveType = 0;     // of that archive; 0: found out by its contents
  bool infoOnly = false;   // a packed file shows its information
};

// What LookAtFile has found out about a local file.
struct OpenFacts {
  int archiveType = 0;   // 0: no archive
  bool missing = false;  // a dead link, or gone since it was listed
  bool program = false;
  bool opener = false;             // the desktop knows a program for its type
  bool openerForText = false;      // but only one for texts of any kind
  std::string storedCommand = {};  // from [Extensions] of the user's WIN.INI
};
OpenFacts LookAtFile(std::string_view path, const OpenOptions& options = {});  // slow: for a worker

enum class OpenDo {
  Nothing,
  Beep,
  Load,           // `place` in this panel
  LoadOther,      // a tree shows its folder in the other panel
  Parent,         // of this panel's place
  Command,        // `command`
  Document,       // `path` by the program for its type
  Program,        // `path`
  InTerminal,     // `path`, in a terminal that stays open
  StoredCommand,  // `text` with `path`
  OpenWith,       // `path` by a program that the user chooses
  Packed,         // a file in an archive
  PackedArchive,  // an archive in an archive
  BadArchive,     // `path` says that it is one
};

struct OpenAction {
  OpenDo what = OpenDo::Nothing;
  Location place = {};
  std::string path = {}, text = {};
  int command = 0;
  bool operator==(const OpenAction&) const = default;
};
bool NeedsFacts(const PanelState& panel, const tfileitem& entry);
OpenAction DecideOpen(const PanelState& panel, const tfileitem& entry, const OpenFacts& facts,
                      const OpenOptions& options = {});

void OpenCursorItem(Side side, const OpenOptions& options = {});
void EnterCursorArchive(const Modifiers& modifiers = {});  // nothing for what is neither archive nor folder
void PrintFileByAssociation(std::string_view name);        // a file of the active panel

// Leaves search results and the like for a place; beeps and stays when that cannot be listed.
bool OpenPlace(Side side, const Location& place, std::string cursorName = {});

// Lets the user choose a program for a file; false when there is none to choose from. Set by the window.
void SetOpenWith(std::function<bool(const std::string& path)> choose);
