#include "mainwin/menus/menu_state.h"

#include "commands/subsystem.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "mainwin/layout.h"
#include "mainwin/open_connections.h"
#include "mainwin/viewing/covered_panel.h"
#include "panels/model/panel_state.h"
#include "panels/navigation.h"

namespace {

// The panel that a command is meant for; null unless it is `forActive` or its twin for one side.
const PanelState* PanelOf(int command, int forActive) {
  for (const Side side : kSides)
    if (command == CommandForSide(forActive, side)) return &Panel(side);
  return command == forActive ? &Panel(ActivePanel()) : nullptr;
}

bool IsCovered(const PanelState& panel) {
  return CoveredSide() && &panel == &Panel(*CoveredSide());
}
template <PanelView view>
bool Shows(const PanelState& panel) {
  return panel.view == view && !panel.commentsView && !IsCovered(panel);
}
template <PanelFilter filter>
bool Filters(const PanelState& panel) {
  return panel.filter == filter;
}
template <int order>
bool Sorts(const PanelState& panel) {
  return panel.sortType == order;
}

constexpr struct {
  int forActive;
  bool (*on)(const PanelState& panel);
} kPanelMarks[] = {
    {cm_ActiveComments, [](const PanelState& panel) { return panel.commentsView && !IsCovered(panel); }},
    {cm_ActiveBrief, Shows<PanelView::Brief>},
    {cm_ActiveFull, Shows<PanelView::Full>},
    {cm_ActiveTree, Shows<PanelView::Tree>},
    {cm_ActivePrograms, Filters<PanelFilter::Programs>},
    {cm_ActiveAllFiles, Filters<PanelFilter::All>},
    {cm_ActiveOwnMask, Filters<PanelFilter::Own>},
    {cm_ActiveByName, Sorts<kSortName>},
    {cm_ActiveByExtension, Sorts<kSortExtension>},
    {cm_ActiveBySize, Sorts<kSortSize>},
    {cm_ActiveByDate, Sorts<kSortDate>},
    {cm_ActiveUnsorted, Sorts<kSortUnsorted>},
    {cm_ActiveReversed, [](const PanelState& panel) { return panel.sortDescending; }},
};

constexpr struct {
  int command;
  bool (*on)(const Settings& settings);
} kSwitches[] = {
    {cm_PanelsVertical, [](const Settings& settings) { return settings.panelsVertical; }},
    {cm_FtpShowHidden, [](const Settings& settings) { return settings.ftpShowHidden; }},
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
  for (const auto& each : kPanelMarks)
    if (const PanelState* panel = PanelOf(command, each.forActive)) return each.on(*panel);
  return std::nullopt;
}

std::optional<bool> CommandEnabled(int command) {
  const bool needsConnection =
      command == cm_FtpDisconnect || command == cm_FtpAbort || command == cm_FtpResume;
  return needsConnection ? std::optional(AnyConnectionOpen()) : std::nullopt;
}

std::string CommandCaption(int command) {
  const PanelState* panel = PanelOf(command, cm_ActiveOwnMask);
  return panel ? ReplaceChar(panel->ownMask, '&', "&&") : std::string();
}
