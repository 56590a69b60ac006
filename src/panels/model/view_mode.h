// Switching a panel between its views and filters. Each function changes the state and says what is left to
// do; menus take their marks from the state.
#pragma once

#include <string>
#include <string_view>

#include "panels/model/panel_state.h"

struct ViewSwitch {
  bool refused = false;  // a beep, nothing else
  bool load = false;  // the panel's place must be loaded anew, since the list was a tree or a generated one
                      // or lacks the comments
};
ViewSwitch ShowBriefView(PanelState& panel);
ViewSwitch ShowFullView(PanelState& panel);
ViewSwitch ToggleCommentsView(PanelState& panel);
// The tree stands beside the other panel's folder, on a drive or share only. The caller loads the place that
// the panel has then, the root, and shows the other panel's folder in it.
ViewSwitch ShowTreeView(PanelState& panel, const PanelState& other);

// A tree or a generated list gives way to the list that is loaded next.
void BackToFiles(PanelState& panel);

// Each remembers the selection; the caller reads the panel again.
void ShowProgramFiles(PanelState& panel);
void ShowAllFiles(PanelState& panel);
void ShowOwnMaskFiles(PanelState& panel);
// What the user gave as his own mask, also for the next start.
[[nodiscard]] IoError DefineOwnMask(Side side, std::string_view mask);
