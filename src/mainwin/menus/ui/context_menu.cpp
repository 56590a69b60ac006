#include "mainwin/menus/ui/context_menu.h"

#include <QMenu>

#include "commands/command_ids.h"
#include "fileops/shell/ui/shell_menu.h"
#include "foundation/settings.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/menus/ui/main_menu.h"
#include "mainwin/ui/main_window.h"
#include "panels/load.h"
#include "panels/model/fs_plugin_list.h"
#include "panels/model/location.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "remote/connections/slots.h"

namespace {

constexpr std::size_t kLongestTitle = 32;

struct Item {
  int text, command;  // 0: a separator
  bool (*wanted)(const PanelState& panel, bool folder);
};

bool IsServer(const PanelState& panel) {
  return panel.location.Kind() == PlaceKind::Connection;
}
bool MayRename(const PanelState& panel, bool) {
  return !panel.location.IsArchive() || IsZip(panel.location);
}
bool IsFile(const PanelState&, bool folder) {
  return !folder;
}
bool IsLocal(const PanelState& panel, bool) {
  return !panel.location.IsArchive() && !IsServer(panel);
}
bool IsOnDisk(const PanelState& panel, bool folder) {
  return IsLocal(panel, folder) && panel.location.Kind() != PlaceKind::Plugin;
}
bool MayPrint(const PanelState& panel, bool folder) {
  return !folder && panel.SelectedCount() <= 1 && IsOnDisk(panel, folder);
}
bool MayWaitInList(const PanelState& panel, bool) {
  const remote::ConnectionPtr connection = remote::ConnectionOf(panel.location);
  return connection && connection->Abilities().CanConnectTwice();
}
bool Always(const PanelState&, bool) {
  return true;
}

constexpr Item kItems[] = {
    {text::kMenuView, cm_View, IsFile},
    {text::kMenuEdit, cm_Edit, IsFile},
    {text::kMenuPrint, cm_Print, MayPrint},
    {0, 0, IsFile},
    {text::kMenuCopy, cm_Copy, Always},
    {text::kMenuRename, cm_Rename, MayRename},
    {text::kMenuMove, cm_Move, IsLocal},
    {text::kMenuCreateShortcut, cm_CreateShortcut, IsOnDisk},
    {text::kMenuDelete, cm_Delete, Always},
    {text::kMenuAddToDownloadList, cm_AddToDownloadList, MayWaitInList},
    {0, 0, Always},
    {text::kMenuProperties, cm_SizeOrProperties, Always},
};

std::string TitleOf(const tfileitem& item) {
  std::string name = DisplayName(item.LastPart());
  if (CharacterCount(name) > kLongestTitle) name = std::string(FirstCharacters(name, kLongestTitle)) + "..";
  return item.IsDir() && CurrentSettings()->dirBrackets ? "[" + name + "]" : name;
}

}  // namespace

// About the selected entries; without any about the one under the cursor, as the commands are.
void ShowEntryMenu(TZARVANE& window, const QPoint& at) {
  const PanelState& panel = Panel(ActivePanel());
  const tfileitem* item = panel.CursorItem();
  const bool pluginRoot = item && IsFsPluginRoot(*item);
  if (!pluginRoot && shell::ShowShellContextMenu(&window, ActivePanel(), at)) return;
  if (!item || (CurrentSettings()->restrictInterface & kNoEntryMenu)) return;
  const bool folder = item->IsDir();
  const bool alone =
      panel.SelectedCount() == 0 || (panel.SelectedCount() == 1 && panel.Has(panel.rows.Cursor()));
  QMenu menu(&window);
  const std::string title = alone ? TitleOf(*item) : FormatText(text::kFileCount, panel.SelectedCount());
  QAction* first = AddCommand(menu, FromQt(WithoutMnemonic(title)), cm_Open);
  first->setEnabled(alone);
  menu.setDefaultAction(first);
  menu.addSeparator();
  for (const Item& each : kItems) {
    if (pluginRoot ? each.command != cm_SizeOrProperties : !each.wanted(panel, folder)) continue;
    if (each.text == 0)
      menu.addSeparator();
    else
      AddCommand(menu, LoadLangString(each.text), each.command);
  }
  menu.exec(at);
}

void ShowEntryMenuAtCursor(TZARVANE& window) {
  const PanelState& panel = Panel(ActivePanel());
  const Rect row = panel.rows.RowRect(panel.rows.Cursor());
  const QWidget& list = *window.Panels[ActivePanel()]->List->viewport();
  ShowEntryMenu(window, list.mapToGlobal(QPoint(row.x, row.y + row.height)));
}
