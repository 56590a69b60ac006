#include "mainwin/menus/ui/context_menu.h"

#include <QMenu>

#include "foundation/settings.h"
#include "foundation/texts.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/menus/ui/main_menu.h"
#include "mainwin/ui/main_window.h"
#include "panels/model/location.h"
#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

constexpr int kNoEntryMenu = 0x10;  // bit of the setting restrictInterface
constexpr int kFiles = 1088, kOpen = 1001;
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
bool MayPrint(const PanelState& panel, bool folder) {
  return !folder && panel.Count() <= 1 && IsLocal(panel, folder);
}
bool Always(const PanelState&, bool) {
  return true;
}

constexpr Item kItems[] = {
    {1089, 903, IsFile}, {1090, 904, IsFile},     {1096, 504, MayPrint}, {0, 0, IsFile},
    {1091, 905, Always}, {1092, 1002, MayRename}, {1093, 906, IsLocal},  {1097, 1004, IsLocal},
    {1094, 908, Always}, {0, 0, Always},          {1095, 1003, Always},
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
  if (!item || (CurrentSettings()->restrictInterface & kNoEntryMenu)) return;
  const bool folder = item->IsDir();
  const bool alone = panel.Count() == 0 || (panel.Count() == 1 && panel.Has(panel.rows.Cursor()));
  QMenu menu(&window);
  const std::string title = alone ? TitleOf(*item) : FormatText(kFiles, panel.Count());
  QAction* first = AddCommand(menu, FromQt(WithoutMnemonic(title)), kOpen);
  first->setEnabled(alone);
  menu.setDefaultAction(first);
  menu.addSeparator();
  for (const Item& each : kItems) {
    if (!each.wanted(panel, folder)) continue;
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
