// Connects the strips of folder tabs to their window, and gives the commands that work on tabs.
#pragma once

#include "commands/subsystem.h"

class PanelEvents;
class TZARVANE;

Subsystem FolderTabs(TZARVANE& window, PanelEvents& events);
