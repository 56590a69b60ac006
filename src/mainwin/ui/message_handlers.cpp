#include "mainwin/ui/message_handlers.h"

#include <QApplication>
#include <QTimer>
#include <QWindow>

#include "commands/closing.h"
#include "commands/commands.h"
#include "foundation/files/drives.h"
#include "foundation/settings.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/desktop.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/dialogs/progress_window.h"
#include "foundation/work/progress.h"
#include "mainwin/ui/bars/connection_controls.h"
#include "mainwin/ui/fonts.h"
#include "mainwin/ui/main_window.h"
#include "mainwin/ui/timed_tasks.h"
#include "mainwin/viewing/covered_panel.h"
#include "panels/folder_sizes.h"
#include "panels/load.h"
#include "panels/model/shell_place.h"
#include "panels/ui/panel_icons.h"
#include "platform/ascii.h"
#include "remote/connections/ui/opening.h"

namespace {

void OpenReceivedPaths(TZARVANE& window, const Message& message) {
  const auto end = message.text.find('\r');
  if (end == message.text.npos || DialogIsOpenOver(&window)) return;
  OpenPaths(window, message.text.substr(0, end), message.text.substr(end + 1));
}

constexpr struct {
  int id;
  void (*handle)(TZARVANE& window, const Message& message);
} kHandlers[] = {
    {WM_DEVICECHANGE, [](TZARVANE& window, const Message& m) { DrivesCameOrWent(window, m.a != 0); }},
    {UM_REREADPANELS,
     [](TZARVANE& window, const Message& m) { RereadPanels(window, static_cast<int>(m.a)); }},
    {UM_BACKGROUNDDONE,
     [](TZARVANE& window, const Message& m) { RereadPanels(window, static_cast<int>(m.a)); }},
    {UM_UPDATEHEADER, [](TZARVANE& window, const Message& m) { window.Panels[m.a == 1]->UpdateInfo(); }},
    {UM_FONTSCHANGED, [](TZARVANE& window, const Message&) { window.UseFonts(); }},
    {UM_COLORSCHANGED, [](TZARVANE& window, const Message&) { window.UseColors(); }},
    {UM_LAYOUTCHANGED, [](TZARVANE& window, const Message&) { window.ArrangeBars(); }},
    {UM_RELOADMENU, [](TZARVANE& window, const Message&) { window.UseMenu(); }},
    {UM_RELOADLANGUAGE,
     [](TZARVANE& window, const Message&) {
       ReadLanguage(GetResolutionKey());
       window.UseLanguage();
       window.UseMenu();
     }},
    {UM_OPENPATHS, OpenReceivedPaths},
    {UM_ACTIVATEINSTANCE, [](TZARVANE& window, const Message& m) { ComeForward(window, m.text); }},
    {UM_RUNCOMMAND,
     [](TZARVANE&, const Message& m) {
       if (m.a) ExecuteCommand({static_cast<int>(m.a), m.b, m.modifiers});
     }},
    {UM_WORKERSTATE, [](TZARVANE&, const Message&) { CloseFinishedProgress(); }},
    {UM_ICONREADY, [](TZARVANE&, const Message&) { PanelIcons::Instance().Collect(); }},
    {UM_FOLDERSIZE, [](TZARVANE&, const Message&) { ShowFolderSizes(); }},
};

}  // namespace

void ComeForward(QWidget& window, const std::string& token) {
  if (!token.empty()) qputenv("XDG_ACTIVATION_TOKEN", token.c_str());  // the toolkit takes it from there
  window.setWindowState(window.windowState() & ~Qt::WindowMinimized);  // a maximised one stays so
  window.show();
  QWidget* top = TopmostDialog(&window);
  top->raise();
  top->activateWindow();
}

Subsystem WindowMessages(TZARVANE& window) {
  Subsystem door;
  for (const auto& each : kHandlers)
    door.messages.push_back({each.id, [&](const Message& message) { each.handle(window, message); }});
  return door;
}

void RereadPanels(TZARVANE& window, int flags) {
  constexpr int kLookAgain = 100;  // milliseconds
  // The rest of a name would go to the command line when its editor had to close.
  const bool typesName = dynamic_cast<InEdit*>(QApplication::focusWidget()) != nullptr;
  if (!typesName && !DialogIsOpenOver(&window) && !QApplication::activePopupWidget())
    return RereadPanelsNow(window, flags);
  RereadPanelsNow(window, flags & kRereadDriveBars);
  if (!(flags & (kRereadLeft | kRereadRight))) return;
  // As a message, so that a command chosen meanwhile comes first.
  QTimer::singleShot(kLookAgain, &window,
                     [flags] { PostToMainWindow({.id = UM_REREADPANELS, .a = flags & ~kRereadDriveBars}); });
}

void RereadPanelsNow(TZARVANE& window, int flags) {
  if (Closing() || ((flags & kRereadConnections) && ForegroundOperationRuns())) return;
  for (const Side side : kSides) {
    if (!(flags & RereadFlag(side))) continue;
    if ((flags & kRereadConnections) && Panel(side).location.Kind() == PlaceKind::Connection)
      Panel(side).listing = Listing::Stale;
    RereadPanel(side);
    if (Panel(Other(side)).view == PanelView::Tree) window.Panels[Other(side)]->UpdateInfo();
  }
  if (flags & kRereadDriveBars) ShowConnections(window);
}

void RereadAfterReturn(TZARVANE& window) {
  if (DialogIsOpenOver(&window) || ForegroundOperationRuns()) return;
  int flags = 0;
  for (const Side side : kSides) {
    const PanelState& panel = Panel(side);
    const bool wanted = panel.listKind == PanelListKind::Location && !panel.branchView &&
                        IsAutoRereadAllowed(panel.location.path);
    if (wanted && CoveredSide() != side) flags |= RereadFlag(side);
  }
  RereadPanels(window, flags);
}

// Servers come last: connecting may ask something, and the other panel should not stand empty then.
void OpenPaths(TZARVANE& window, const std::string& left, const std::string& right) {
  for (const bool onServer : {false, true})
    for (const Side side : kSides) {
      const std::string& path = side == kLeft ? left : right;
      if (path.empty() || StartsWithNoCase(path, "ftp://") != onServer) continue;
      const auto fillIfEmpty = [side] {
        if (Panel(side).location.Kind() == PlaceKind::None) ReturnToLocalDir(side);
      };
      if (onServer) {
        window.FocusPanel(side);
        fillIfEmpty();  // in case it fails
        remote::OpenFtpUrl(path, side);
      } else {
        if (Panel(side).view == PanelView::Tree) Panel(side).view = PanelView::Full;
        LoadPanelPath(
            side, KindOfPath(path) == PlaceKind::Shell ? ShellPlaceShownAs(path) : Location{.path = path});
        fillIfEmpty();
      }
    }
}
