// Connects the main window with the desktop: drags out of panels, drops into them, and the menus and commands
// of the desktop for the entry under the cursor.
#pragma once

#include "commands/subsystem.h"

class PanelEvents;
class TZARVANE;

Subsystem Desktop(TZARVANE& window, PanelEvents& events);
