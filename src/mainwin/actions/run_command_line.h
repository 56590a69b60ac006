// Runs what ReadTypedCommand has read from a line below the panels.
#pragma once

#include <string>
#include <string_view>

#include "foundation/work/messages.h"
#include "mainwin/actions/typed_command.h"
#include "panels/model/side.h"

// In the active panel. True when the command did its work or its program has started. With Shift a program
// shows in a terminal that stays open.
bool ExecuteCommandLine(std::string_view line, const Modifiers& modifiers = {},
                        LineFrom from = LineFrom::User);

// A name of this panel as the next word of the line. A program that begins a line gets the "./" it wants.
std::string EntryForCommandLine(Side side, std::string_view name, bool withPath, std::string_view line = {});
