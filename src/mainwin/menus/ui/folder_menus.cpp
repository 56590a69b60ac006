#include "mainwin/menus/ui/folder_menus.h"

#include "fileops/shell/ui/shell_menu.h"
#include "foundation/settings.h"
#include "mainwin/ui/main_window.h"
#include "panels/model/shell_place.h"

namespace {

bool Allowed() {
  return !(CurrentSettings()->restrictInterface & kNoPlaceMenus);
}

}  // namespace

void ShowMenuOfPanel(TZARVANE& window, Side side, const QPoint& at) {
  const PanelState& panel = Panel(side);
  if (panel.listKind == PanelListKind::Location) shell::ShowFolderMenu(&window, side, panel.location, at);
}

void ShowMenuOfPath(TZARVANE& window, Side side, const QPoint& at) {
  window.FocusPanel(side);
  if (Allowed()) ShowMenuOfPanel(window, side, at);
}

bool ShowMenuOfDrive(TZARVANE& window, Side side, char letter, const QPoint& at) {
  if (letter < 'a' || letter > 'z') return false;
  if (Allowed()) shell::ShowFolderMenu(&window, side, {.path = std::string{letter, ':', '\\'}}, at);
  return true;
}

void ConnectFolderMenus(TZARVANE& window) {
  for (const Side side : kSides) {
    ComboBox& drives = *window.Panels[side]->Drives;
    drives.OnRightButtonUp = [&, side, before = drives.OnRightButtonUp](const QPoint& at) {
      const QString entry = drives.currentText();  // "[-c-]"
      if (!ShowMenuOfDrive(window, side, entry.size() > 2 ? entry[2].toLatin1() : '\0', at) && before)
        before(at);
    };
  }
  auto* remove = window.BottomPanel->findChild<QWidget*>("idbDelete");
  remove->setContextMenuPolicy(Qt::CustomContextMenu);
  QObject::connect(remove, &QWidget::customContextMenuRequested, &window, [&window, remove] {
    shell::ShowFolderMenu(&window, ActivePanel(), ShellPlace(shell_folder::kTrash),
                          remove->mapToGlobal(QPoint()), false);
  });
}
