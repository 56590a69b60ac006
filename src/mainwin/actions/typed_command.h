// Reads a line that was typed below the panels: some commands work on the panels themselves, others start a
// program or go to the interpreter. Nothing here looks at a disk; ExecuteCommandLine carries the answer out.
#pragma once

#include <string>
#include <string_view>

#include "panels/model/panel_state.h"

enum class TypedDo {
  Nothing,
  Beep,               // a command without the argument that it needs
  RunCommand,         // `number`
  ToPlace,            // cd: `text` as it was typed, in the program's spelling
  ToDrive,            // "d:": the folder that was left on the drive `text`
  MakeFolder,         // md
  RemoveFolder,       // rd
  OpenAddress,        // `text`, in the browser
  WorkOnFiles,        // copy, ren or del: `text`, with `arguments`
  Interpreter,        // the whole line
  Program,            // `text` with `arguments`
  ToServer,           // cd: `text` is an FTP address
  ToConnection,       // the whole line, to the server that this panel shows
  ToOtherConnection,  // put: the whole line, to the server that the other panel shows
  ToPlugin,           // the whole line, to the plug-in that this panel shows
};

struct TypedCommand {
  TypedDo what = TypedDo::Nothing;
  std::string text = {};
  std::string arguments = {};
  int number = 0;
  bool operator==(const TypedCommand&) const = default;
};
enum class LineFrom { User, Program };  // a plug-in gets only what the user has typed below the panels
// `other` is the panel on the other side.
TypedCommand ReadTypedCommand(std::string_view line, const PanelState& panel, const PanelState& other,
                              LineFrom from = LineFrom::User);

// A name or path as one word of the command line, in quotes when the interpreter would read it otherwise.
std::string WordForCommandLine(std::string_view name);
