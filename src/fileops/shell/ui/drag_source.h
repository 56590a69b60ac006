// Drags of a panel's entries to other programs. Whatever those answer, nothing is deleted here.
#pragma once

#include "panels/model/panel_state.h"

class QWidget;

namespace shell {

bool CanDragOut(const PanelState& panel);
// Returns at the end of the drag. True: the pointer has come back into the window, with the button still
// down. On Wayland, which gives no drag back, the window gets it like one from another program.
bool StartPanelDrag(QWidget& window, Side side, bool keysAskForMove);
// Targets copy when the drag has long ended: files that were unpacked for them stay until the program ends.
void WipeDraggedCopies();

}  // namespace shell
