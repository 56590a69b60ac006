// The command line below the panels: some commands work on the panels themselves, the others go to the
// interpreter or start a program.
#pragma once

#include <string>
#include <string_view>

#include "foundation/work/messages.h"
#include "panels/model/panel_state.h"

enum class TypedDo {
  Nothing,
  Beep,
  RunCommand,    // `number`
  ToPlace,       // cd: `text` as it was typed, in the program's spelling
  ToDrive,       // the folder remembered for the drive `text`
  MakeFolder,    // md
  RemoveFolder,  // rd
  OpenAddress,   // `text`, in the browser
  WorkOnFiles,   // copy, ren or del: `text`, with `arguments`
  Interpreter,
  Program,       // `text` with `arguments`
  ToServer,      // cd: `text` is an FTP address
  ToConnection,  // the whole line
  ToOtherConnection,
  ToPlugin,
};

struct TypedCommand {
  TypedDo what = TypedDo::Nothing;
  std::string text = {};
  std::string arguments = {};
  int number = 0;
  bool operator==(const TypedCommand&) const = default;
};
enum class LineFrom { User, Program };  // a plug-in gets only what the user has typed below the panels
// Nothing here looks at a disk. `other` is the panel on the other side.
TypedCommand ReadTypedCommand(std::string_view line, const PanelState& panel, const PanelState& other,
                              LineFrom from = LineFrom::User);

// For the active panel. True when the command did its work or its program has started. With Shift a program
// shows in a terminal that stays open.
bool ExecuteCommandLine(std::string_view line, const Modifiers& modifiers = {},
                        LineFrom from = LineFrom::User);

// A name or path as one word of the command line, in quotes when the interpreter would read it otherwise.
std::string WordForCommandLine(std::string_view name);
// A name of this panel as the next word of the line. A program that begins a line gets the "./" it wants.
std::string EntryForCommandLine(Side side, std::string_view name, bool withPath, std::string_view line = {});
