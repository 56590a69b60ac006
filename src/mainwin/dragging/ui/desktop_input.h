// Connects the main window with the desktop: drags, drops, folder menus, and the commands that need to know
// what the cursor of a panel stands on.
#pragma once

#include "commands/subsystem.h"

class PanelEvents;
class TZARVANE;

Subsystem Desktop(TZARVANE& window, PanelEvents& events);
