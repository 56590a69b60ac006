// The colours of the panels, as the settings name them.
#pragma once

#include <string_view>

#include "panels/model/panel_state.h"

class IniFile;

// A decimal 0xBBGGRR of the section "Colors"; `otherwise` when there is no whole number.
int ReadColor(const IniFile& settings, std::string_view key, int otherwise = -1);

// The panels' colours as 0xBBGGRR, -1 for the system's. `cursor` is -1 when the cursor has only a frame.
struct PanelColors {
  int back = -1, fore = -1;
  int mark = 0x0000FF;  // of selected entries
  int cursor = -1, cursorText = -1;
  bool inverseCursor = false;     // the cursor is a bar in its colour
  bool inverseSelection = false;  // selected entries are bars in the mark colour
  bool operator==(const PanelColors&) const = default;
};
PanelColors ColorsInForce(PanelColors chosen);  // replaces -1 where a colour follows another one
PanelColors LoadPanelColors();
// Call it after a change of the colour rules: every entry looks its colour up again when it is painted.
void ForgetColors(PanelState& panel);
