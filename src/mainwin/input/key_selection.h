// Selecting with Shift and the cursor keys. A run lasts while the key is held: its first step turns the entry
// around, all others do the same to theirs.
#pragma once

#include "panels/model/panel_state.h"

class KeySelection {
 public:
  // Direction: -1 up, 1 down. The cursor moves on.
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
