// Switches a panel between its views and filters. The functions change only the PanelState and say what the
// caller has still to do.
#pragma once

#include <string>
#include <string_view>

#include "panels/model/panel_state.h"

struct ViewSwitch {
  bool refused = false;  // nothing has changed: beep
  bool load =
      false;  // the panel's place must be loaded anew, since the list was a tree or lacks the comments
};
ViewSwitch ShowBriefView(PanelState& panel);
ViewSwitch ShowFullView(PanelState& panel);
ViewSwitch ToggleCommentsView(PanelState& panel);
// The tree of the drive or share on which the other panel's folder lies; beside the desktop, the trash or the
// network that of the panel's own folder. Refused beside connections, plug-ins and search results, which the
// tree could not lead. The caller loads the place that the panel has then, the root, and shows the other
// panel's folder in it.
ViewSwitch ShowTreeView(PanelState& panel, const PanelState& other);

// Call it before a load that leaves a tree or search results: the panel gets its last list view back.
void BackToFiles(PanelState& panel);

// Each remembers the selection; the caller reads the panel again.
void ShowProgramFiles(PanelState& panel);
void ShowAllFiles(PanelState& panel);
void ShowOwnMaskFiles(PanelState& panel);
// What the user gave as his own mask, also for the next start.
[[nodiscard]] IoError DefineOwnMask(Side side, std::string_view mask);
