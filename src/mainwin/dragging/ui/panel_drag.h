// Drags the entries of a panel. Inside of the main window the program follows the pointer itself; when that
// leaves the window, a drag of the desktop begins, which other programs understand.
#pragma once

#include "panels/model/side.h"

class TZARVANE;

// Returns when the drag has ended and what it does has been started.
void BeginPanelDrag(TZARVANE& window, Side side, bool rightButton);
