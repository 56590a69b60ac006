#include "mainwin/actions/ui/tab_commands.h"

#include <QCursor>

#include "foundation/settings.h"
#include "mainwin/input/ui/panel_events.h"
#include "mainwin/ui/main_window.h"
#include "panels/tabs/folder_tabs.h"
#include "panels/tabs/ui/tab_menu.h"
#include "panels/tabs/ui/tab_strip.h"

namespace {

// The tabs and the path of a panel take a tab from the other side.
std::optional<int> PositionAt(const TZARVANE& window, Side side, const QPoint& global) {
  const TabStrip& strip = *window.TabStrips[side];
  const QWidget& path = *window.Panels[side]->Path;
  if (strip.PointInTabHeader(global)) return strip.TabAtPoint(global);
  if (path.isVisible() && path.rect().contains(path.mapFromGlobal(global))) return kUsualPosition;
  return std::nullopt;
}

void Connect(TZARVANE& window, Side side) {
  TabStrip& strip = *window.TabStrips[side];
  strip.OnActivate = [&window, side] { window.FocusPanel(side); };
  strip.OnMenu = [side](int index) {
    PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_TabMenu, .b = side == kLeft ? index + 1 : -index - 1});
  };
  strip.OtherSideAt = [&window, side](const QPoint& global) {
    return PositionAt(window, Other(side), global);
  };
}

// 0: the current tab of the active side; else a tab counted from 1, below 0 on the right side.
void ShowMenu(TZARVANE& window, std::int64_t tab) {
  const Side side = tab == 0 ? ActivePanel() : tab > 0 ? kLeft : kRight;
  ShowTabMenu(&window, side, tab == 0 ? Tabs(side).current : static_cast<int>(std::abs(tab)) - 1,
              QCursor::pos());
}

void OpenCursorInTab(Side target) {
  const Side source = ActivePanel();
  OpenDirInNewTab(target, source, Panel(source).rows.Cursor(), CurrentSettings()->tabs.openInForeground);
}

}  // namespace

Subsystem FolderTabs(TZARVANE& window, PanelEvents& events) {
  LetTabsFollowPanels();
  for (const Side side : kSides) Connect(window, side);
  const auto current = [] { return Tabs(ActivePanel()).current; };
  Subsystem door;
  door.Add({
      {cm_NewTab, [](const UserCommand&) { NewDirTab(ActivePanel(), true); }},
      {cm_NewTabInBackground, [](const UserCommand&) { NewDirTab(ActivePanel(), false); }},
      {cm_OpenDirInNewTab, [](const UserCommand&) { OpenCursorInTab(ActivePanel()); }},
      {cm_OpenDirInOtherTab, [](const UserCommand&) { OpenCursorInTab(Other(ActivePanel())); }},
      {cm_NextTab, [](const UserCommand&) { StepTab(ActivePanel(), 1); }},
      {cm_PreviousTab, [](const UserCommand&) { StepTab(ActivePanel(), -1); }},
      {cm_CloseTab, [=](const UserCommand&) { CloseDirTab(ActivePanel(), current()); }},
      {cm_CloseAllTabs, [](const UserCommand&) { CloseInactiveTabs(ActivePanel()); }},
      {cm_LockTab, [=](const UserCommand&) { ToggleTabLock(ActivePanel(), current()); },
       [] { return IsTabLocked(ActivePanel()); }},
      {cm_ExchangePanelsWithTabs, [](const UserCommand&) { SwapPanelsWithTabs(); }},
      {cm_TabMenu,
       [&](const UserCommand& command) {
         ShowMenu(window, command.argument);
         events.PopupClosed();
       }},
  });
  return door;
}
