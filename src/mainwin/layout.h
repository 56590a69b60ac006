// Where the parts of the main window stand. What lies within a panel is arranged by the panel itself
// (panels/ui/panel_view.h).
#pragma once

#include <array>
#include <optional>

#include "foundation/controls/rect.h"
#include "panels/model/side.h"

// Which parts are shown, by the keys of [Layout].
struct LayoutSwitches {
  bool buttonBar = true, driveBar1 = false, driveBar2 = false, driveBarFlat = true, interfaceFlat = true;
  bool driveCombo = true, directoryTabs = true, curDir = true, tabHeader = true, statusBar = true;
  bool cmdLine = true, keyButtons = true, historyHotlistButtons = true;
  bool operator==(const LayoutSwitches&) const = default;
};
LayoutSwitches LoadLayoutSettings();

// The switch that a command turns (2901 to 2916); null for other commands.
struct LayoutSwitch {
  int command;
  const char* key;
  bool LayoutSwitches::*on;
};
const LayoutSwitch* LayoutSwitchOf(int command);
const LayoutSwitch& LayoutSwitchOf(bool LayoutSwitches::*on);

constexpr int kKeyButtons = 7;  // F3 to F8 and "Alt+F4 Exit"

struct FrameParts {
  int width = 0, height = 0;  // of the window's inside, without the menu bar
  int perMille = 500;         // where the divider stands
  bool vertical = false;      // panels one above the other
  int buttonBar = 0, connectionBar = 0, driveBar = 0, secondDriveBar = 0;  // heights; 0: not shown
  int rowHeight = 0;                                                       // of command line and key buttons
  bool commandLine = true, keyButtons = true;
};

struct Frame {
  Rect buttonBar, connectionBar, driveBar, secondDriveBar;
  Rect panels[2];  // by side: 1 is left, or above
  Rect divider;
  Rect bottom;  // the two rows below the panels
  Rect curDir, commandLine;
  std::array<Rect, kKeyButtons> keys;
};
Frame ArrangeFrame(const FrameParts& parts);
// The width to ask the drive bars' height for: two bars share the window unless the panels lie one above the
// other.
int DriveBarWidth(int window, bool two, bool vertical);

// The divider's value for a pointer at x (y in the vertical arrangement) while it is dragged. With `snap`
// only quarters. Nothing where there is no room between the bars.
std::optional<int> DividerAt(const FrameParts& parts, int pointer, bool snap);

// The user's dividers for different uses of the window.
struct Dividers {
  int files = 500, quickView = 500, comments = 500;
};
struct DividerUse {
  std::optional<Side> quickViewOf = {};  // the side whose file the quick view shows
  bool vertical = false;
  bool comments[2] = {};  // by side
  bool operator==(const DividerUse&) const = default;
};
int SelectDivider(const Dividers& dividers, const DividerUse& use);
void RememberDivider(Dividers& dividers, const DividerUse& use, int value);
