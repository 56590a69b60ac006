#include "mainwin/menus/ui/folder_menus.h"

#include "fileops/shell/ui/shell_menu.h"
#include "foundation/settings.h"
#include "mainwin/ui/main_window.h"
#include "panels/model/shell_place.h"
#include "platform/ascii.h"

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
  letter = LowerAscii(letter);
  if (letter < 'a' || letter > 'z') return false;
  if (Allowed()) shell::ShowFolderMenu(&window, side, {.path = std::string{letter, ':', '\\'}}, at);
  return true;
}

void ConnectTrashMenu(TZARVANE& window) {
  auto* remove = window.BottomPanel->findChild<QWidget*>("idbDelete");
  remove->setContextMenuPolicy(Qt::CustomContextMenu);
  QObject::connect(remove, &QWidget::customContextMenuRequested, &window, [&window, remove] {
    shell::ShowFolderMenu(&window, ActivePanel(), ShellPlace(shell_folder::kTrash),
                          remove->mapToGlobal(QPoint()), false);
  });
}
