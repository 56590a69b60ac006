#include "mainwin/info/ui/info_commands.h"

#include <QDate>

#include "fileops/shell/ui/properties_dialog.h"
#include "fileops/ui/entry_commands.h"
#include "foundation/settings.h"
#include "foundation/ui/qt_text.h"
#include "foundation/version.h"
#include "mainwin/actions/item_rules.h"
#include "mainwin/actions/open_item.h"
#include "mainwin/info/ui/info_dialogs.h"
#include "mainwin/ui/bars/connection_controls.h"
#include "panels/folder_sizes.h"
#include "panels/load.h"
#include "panels/model/fs_plugin_list.h"
#include "panels/model/shell_place.h"
#include "platform/paths.h"
#include "remote/connections/ui/panel_loading.h"
#include "remote/plugins/ui/entry_commands.h"

namespace {

void ShowPropertiesInPlugin(QWidget& window, Side side) {
  const PanelState& panel = Panel(side);
  const tfileitem& item = *panel.CursorItem();
  const bool root = IsFsPluginRoot(item), folder = item.IsDir() && !item.IsParent();
  const std::string path = root              ? std::string(IdListOf(item))
                           : item.IsParent() ? panel.location.path
                                             : PathOfEntry(panel, item);
  if (fsplugin::ShowFsPluginProperties(path) || root) return;
  folder ? CalculateSpaceCommand(&window, side, true) : ShowNotSupported(PanelHost());
}

void PropertiesCommand(QWidget& window, bool shift) {
  const Side side = ActivePanel();
  const PanelState& panel = Panel(side);
  switch (DecideProperties(panel, shift)) {
    case PropertiesDo::Nothing:
      return;
    case PropertiesDo::FolderSizes:
      return CountAllFolders(side);
    case PropertiesDo::PackedInfo:
      return OpenCursorItem(side, {.infoOnly = true});
    case PropertiesDo::Space:
      if (shell::ShowPropertiesOf(&window, side) || panel.location.Kind() == PlaceKind::Shell) return;
      return CalculateSpaceCommand(&window, side, true);
    case PropertiesDo::Version:
      if (shell::ShowPropertiesOf(&window, side) || panel.location.Kind() == PlaceKind::Shell) return;
      return ShowVersionInfo(&window, PathOfEntry(panel, *panel.CursorItem()));
    case PropertiesDo::ServerListing:
      return ShowRawListing(side);
    case PropertiesDo::ServerType:
      return remote::ResetFtpServerType(side);
    case PropertiesDo::OfPlugin:
      return ShowPropertiesInPlugin(window, side);
  }
}

void VolumeLabelCommand(QWidget& window) {
  const Location& place = Panel(ActivePanel()).location;
  if (!place.IsOnDisk()) return PanelHost().Beep(BeepKind::Default);
  if (!VolumeLabelDialog(&window, place.Dir())) return;
  for (const Side side : kSides) PostToMainWindow({.id = UM_UPDATEHEADER, .a = side});
  PostToMainWindow({.id = UM_REREADPANELS, .a = kRereadDriveBars});
}

void AboutCommand() {
  const QDate built = QDate::fromString(QString(__DATE__).simplified(), "MMM d yyyy");
  const std::string product =
      "Zarvane " + ProgramVersionText() + " (" + FromQt(built.toString(Qt::ISODate)) + ")";
  PanelHost().Box({.text = product + "\r\rINI-Files:\r" + DisplayName(MainSettings().Path()) + "\r" +
                           DisplayName(FtpSettings().Path()),
                   .caption = product,
                   .icon = BoxIcon::Information});
}

}  // namespace

Subsystem InfoCommands(QWidget& window) {
  Subsystem door;
  door.Add({
      {cm_Properties,
       [&](const UserCommand& command) { PropertiesCommand(window, command.modifiers.shift); }},
      {cm_VolumeLabel, [&](const UserCommand&) { VolumeLabelCommand(window); }},
      {cm_SystemInformation, [&](const UserCommand&) { ShowSystemInfo(&window); }},
      {cm_About, [](const UserCommand&) { AboutCommand(); }},
  });
  return door;
}
