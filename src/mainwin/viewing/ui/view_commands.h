// F3 and the quick view: the viewer's door into the program.
#pragma once

#include "commands/subsystem.h"

class QuickView;

Subsystem Viewing(QuickView& quickView);

void DumpConnectionLog();  // into a temporary file, which a viewer shows
