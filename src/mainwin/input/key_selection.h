// Selecting with Shift and the cursor keys. While the key is held, all entries become what the first one
// became: selected, or unselected when it was selected.
#pragma once

#include "panels/model/panel_state.h"

class KeySelection {
 public:
  // `direction`: -1 up, 1 down. The cursor moves along.
  void Line(PanelState& panel, int direction);
  void Page(PanelState& panel, int direction);
  void ToEnd(PanelState& panel, int direction);
  void KeyReleased() { running_ = false; }

 private:
  void Begin(const PanelState& panel);
  bool running_ = false, on_ = true;
};

// Space and Insert.
void ToggleUnderCursor(PanelState& panel, bool moveDown);
