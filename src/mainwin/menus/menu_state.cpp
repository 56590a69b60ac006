#include "mainwin/menus/menu_state.h"

#include <algorithm>

#include "commands/subsystem.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "mainwin/layout.h"
#include "panels/model/view_mode.h"
#include "panels/navigation.h"

namespace {

// Commands of a panel have its place in the first digit: 1 left, 2 right, 3 the active one.
const PanelState* PanelOf(int command) {
  const int place = command / 100;
  return place < 1 || place > 3 ? nullptr : &Panel(place == 3 ? ActivePanel() : place == 1 ? kLeft : kRight);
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
    {cm_PanelsVertical, [](const Settings& settings) { return settings.panelsVertical; }},
    {cm_FtpShowHidden, [](const Settings& settings) { return settings.ftpShowHidden; }},
    {cm_LongNames, [](const Settings&) { return true; }},
    {cm_HiddenSystemFiles, [](const Settings& settings) { return settings.showHiddenSystem; }},
    {cm_DirsAlwaysByName, [](const Settings& settings) { return settings.sortDirsByName; }},
    {cm_Old83NamesLowerCase, [](const Settings& settings) { return settings.small83Names; }},
    {cm_BranchView, [](const Settings&) { return Panel(ActivePanel()).branchView; }},
    {cm_SynchronousDirectoryChanges, [](const Settings&) { return SyncDirChanges(); }},
};

}  // namespace

std::optional<bool> CommandMark(int command) {
  if (const CommandRow* row = FindCommand(command); row && row->mark) return row->mark();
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
