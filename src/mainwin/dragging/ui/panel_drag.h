// Dragging the entries of a panel: inside the main window by ourselves, outside it as a drag of the desktop.
#pragma once

#include "panels/model/side.h"

class TZARVANE;

// Returns when the drag has ended and what it does has been started.
void BeginPanelDrag(TZARVANE& window, Side side, bool rightButton);
