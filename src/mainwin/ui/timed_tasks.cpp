#include "mainwin/ui/timed_tasks.h"

#include <QApplication>

#include "commands/closing.h"
#include "commands/commands.h"
#include "foundation/files/drives.h"
#include "foundation/files/edited_copies.h"
#include "foundation/files/look_up.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/ui/dialog.h"
#include "mainwin/timers.h"
#include "mainwin/ui/main_window.h"
#include "mainwin/ui/message_handlers.h"
#include "panels/load.h"
#include "panels/panel_settings.h"

namespace {

constexpr int kCopiesEvery = 1000, kDrivesAfter = 2000;

void CheckCopies(TZARVANE& window) {
  CopiesLeft left{.some = true};
  if (!DialogIsOpenOver(&window)) {
    const DialogsComeByThemselves now;
    TellOfLeftCopies(PanelHost());
    left = CheckEditedCopies(PanelHost());
  }
  if (left.some) CheckEditedCopiesSoon();
  if (!left.finished) return;
  int flags = 0;
  for (const Side side : kSides)
    if (Panel(side).listKind == PanelListKind::Location) flags |= RereadFlag(side);
  RereadPanels(window, flags);
}

// A panel whose drive is gone goes to a folder that is always there.
void CheckDrives(TZARVANE& window) {
  if (DialogIsOpenOver(&window)) return Timers().Start(WindowTimer::CheckDrives, kDrivesAfter);
  window.ShowDrives();
  int flags = 0;
  for (const Side side : kSides) {
    const PanelState& panel = Panel(side);
    if (panel.location.Kind() == PlaceKind::Shell && panel.listKind == PanelListKind::Location)
      flags |= RereadFlag(side);  // it may list drives or servers
    if (panel.location.Kind() != PlaceKind::Folder || panel.listKind != PanelListKind::Location) continue;
    const std::string root(CutToRoot(panel.GetPanelDir()));
    const auto there = AwaitForPanel([=](Progress&, OperationHost&) { return PathExists(root); });
    if (!there.value_or(true))
      LoadPanelPath(side, {.path = StartRoot()});
    else
      flags |= RereadFlag(side);
  }
  RereadPanels(window, flags);
}

}  // namespace

TimedTasks::TimedTasks(TZARVANE& window) : Tips(window.Panels) {
  Timers().SetAction(WindowTimer::EditedCopies, [&] { CheckCopies(window); });
  Timers().SetAction(WindowTimer::CheckDrives, [&] { CheckDrives(window); });
  CheckEditedCopiesSoon();  // the last run may have left some
  Tips.MayShow = [&] {
    const bool editing = dynamic_cast<InEdit*>(QApplication::focusWidget()) != nullptr;
    return !editing && !QApplication::activePopupWidget() && !DialogIsOpenOver(&window);
  };
}

Subsystem TimedTasks::Duties() {
  return {
      .commands = {{cm_PointerToCursor, [this](const UserCommand&) { Tips.ShowAtCursor(ActivePanel()); }}},
      .openWork = [](OpenWork& work) { work.openCopies = EditedCopiesInUse(); },
      .closing = EndEditedCopies};
}

void CheckEditedCopiesSoon() {
  Timers().Start(WindowTimer::EditedCopies, kCopiesEvery);
}

void DrivesCameOrWent(TZARVANE& window, bool byCommand) {
  window.ShowDrives();
  // Where mounts come and go all the time, later ones do not put the check off.
  if ((byCommand || CurrentSettings()->deviceChange) && !Timers().Pending(WindowTimer::CheckDrives))
    Timers().Start(WindowTimer::CheckDrives, kDrivesAfter);
}
