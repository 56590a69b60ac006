// The terminal emulator of the desktop. platform/process/programs.h opens one, or runs a line in it.
#pragma once

#include <string_view>

#include "platform/process/programs.h"

namespace io {
constexpr IoError kNoTerminal = 1031;  // starting: no terminal emulator is installed
}

// Debian's name for the terminal that the user prefers. Starting it where none is installed gives
// io::kNoTerminal, so that the user is told what is missing.
constexpr std::string_view kAnyTerminal = "x-terminal-emulator";

// The command that runs a program in a terminal: append the program and its arguments.
Command TerminalCommand();
