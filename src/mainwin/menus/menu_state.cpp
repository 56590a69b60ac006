#include "mainwin/menus/menu_state.h"

#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "mainwin/layout.h"
#include "panels/model/view_mode.h"
#include "panels/navigation.h"

namespace {

// Commands of a panel have its place in the first digit: 1 left, 2 right, 3 the active one.
const PanelState* PanelOf(int command) {
  const int place = command / 100;
  return place < 1 || place > 3 ? nullptr : &Panel(place == 3 ? ActivePanel() : place & 1);
}

std::optional<bool> PanelMark(const PanelState& panel, int action) {
  if (action <= 3) return action == CheckedViewCommand(panel);
  if (action >= 11 && action <= 13) return action == CheckedFilterCommand(panel);
  if (action >= 21 && action <= 25) return action == CheckedSortCommand(panel);
  if (action == 30) return panel.sortDescending;
  return std::nullopt;
}

constexpr struct {
  int command;
  bool (*on)(const Settings& settings);
} kSwitches[] = {
    {305, [](const Settings& settings) { return settings.panelsVertical; }},
    {553, [](const Settings& settings) { return settings.ftpShowHidden; }},
    {2010, [](const Settings&) { return true; }},
    {2011, [](const Settings& settings) { return settings.showHiddenSystem; }},
    {2012, [](const Settings& settings) { return settings.sortDirsByName; }},
    {2013, [](const Settings& settings) { return settings.small83Names; }},
    {2026, [](const Settings&) { return Panel(ActivePanel()).branchView; }},
    {2600, [](const Settings&) { return SyncDirChanges(); }},
};

}  // namespace

std::optional<bool> CommandMark(int command) {
  for (const auto& each : kSwitches)
    if (each.command == command) return each.on(*CurrentSettings());
  if (const LayoutSwitch* each = LayoutSwitchOf(command)) return LoadLayoutSettings().*each->on;
  const PanelState* panel = PanelOf(command);
  return panel ? PanelMark(*panel, command % 100) : std::nullopt;
}

std::string CommandCaption(int command) {
  const PanelState* panel = PanelOf(command);
  constexpr int kOwnMask = 13;
  return panel && command % 100 == kOwnMask ? ReplaceChar(panel->ownMask, '&', "&&") : std::string();
}
