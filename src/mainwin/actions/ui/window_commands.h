// The commands that need the window: its parts, dialogs, menus and the clipboard.
#pragma once

#include "commands/subsystem.h"

class TZARVANE;
class UserInput;

Subsystem WindowCommands(TZARVANE& window, UserInput& input);
