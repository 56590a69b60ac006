#include "mainwin/dragging/ui/desktop_input.h"

#include "fileops/shell/ui/associate_dialog.h"
#include "fileops/shell/ui/properties_dialog.h"
#include "fileops/shell/ui/shell_commands.h"
#include "mainwin/actions/item_rules.h"
#include "mainwin/dragging/ui/drop_target.h"
#include "mainwin/dragging/ui/panel_drag.h"
#include "mainwin/input/ui/panel_events.h"
#include "mainwin/menus/ui/folder_menus.h"
#include "mainwin/ui/main_window.h"
#include "panels/ui/panel_icons.h"

namespace {

void AssociateCommand(TZARVANE& window) {
  if (shell::ShowAssociateDlg(&window, {.extension = ExtensionToAssociate(Panel(ActivePanel()))}))
    PanelIcons::Instance().Forget();
}

void ShareCommand(TZARVANE& window) {
  const PanelState& panel = Panel(ActivePanel());
  if (!panel.location.IsOnDisk()) return PanelHost().Beep(BeepKind::Default);
  shell::ShowProperties(&window, {FolderToShare(panel)}, shell::PropertiesPage::Sharing);
}

}  // namespace

Subsystem Desktop(TZARVANE& window, PanelEvents& events) {
  events.OnDrag = [&window](Side side, bool rightButton) { BeginPanelDrag(window, side, rightButton); };
  (new DropTarget(window))->setParent(&window);
  ConnectTrashMenu(window);
  Subsystem door = shell::ShellCommands(window);
  door.Add({
      {cm_AssociateWith, [&](const UserCommand&) { AssociateCommand(window); }},
      {cm_ShareDirectory, [&](const UserCommand&) { ShareCommand(window); }},
      {cm_StopSharing, [&](const UserCommand&) { ShareCommand(window); }},
  });
  return door;
}
