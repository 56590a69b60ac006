#include "panels/tabs/ui/tab_menu.h"

#include <QMenu>

#include "foundation/files/make_and_erase.h"
#include "foundation/settings.h"
#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/access_letters.h"
#include "foundation/ui/dialogs/file_dialogs.h"
#include "foundation/ui/dialogs/input_dialogs.h"
#include "foundation/ui/qt_text.h"
#include "panels/load.h"
#include "panels/tabs/folder_tabs.h"
#include "panels/tabs/saved_tabs.h"
#include "panels/write_errors.h"
#include "platform/paths.h"

namespace {

// The items, by the numbers of their texts.
enum Item {
  kSeparator = 0,
  kDuplicate = text::kDuplicateTab,
  kClose = text::kCloseTab,
  kCloseAll = text::kCloseAllTabs,
  kCopyToOtherPanel = text::kCopyTabToOtherPanel,
  kRenameOrLock = text::kRenameOrLockTab,
  kLock = text::kLockTab,
  kSave = text::kSaveTabs,
  kLoadAndKeep = text::kLoadTabsKeepCurrent,
  kLoadAndReplace = text::kLoadTabsReplaceAll,
  kSaveBothSides = text::kSaveTabsOfBothSides,
};
constexpr Item kItems[] = {kDuplicate, kRenameOrLock, kLock,          kSeparator,   kCopyToOtherPanel,
                           kSeparator, kSave,         kSaveBothSides, kLoadAndKeep, kLoadAndReplace,
                           kSeparator, kClose,        kCloseAll};

void AskForName(QWidget* window, Side side, int index) {
  const DirTab& tab = Tabs(side).tabs[index];
  ChecksQuestion question{.caption = RemoveAmpersand(LoadLangString(text::kRename)),
                          .info = LoadLangString(text::kNewName),
                          .line = tab.Caption(),
                          .checks = {{LoadLangString(kLock), tab.locked}}};
  if (EditChecksDialog(window, question) == kOk)
    RenameTab(side, index, *question.line, question.checks[0].on);
}

// "": none was chosen.
std::string ChooseTabFile(QWidget* window, bool toSave) {
  IniFile settings = MainSettings();
  std::string path =
      AddBackslash(TypedPath(settings.Get("Configuration", "TabDir", Panel(ActivePanel()).GetLocalDir())));
  if (!(toSave ? ShowSaveDialog(window, path, "*.tab") : ShowOpenDialog(window, path, "*.tab"))) return {};
  (void)settings.Set("Configuration", "TabDir", FolderOf(path));  // a convenience, not worth a message
  return path;
}

void Save(QWidget* window, Side side, bool bothSides) {
  const std::string file = ChooseTabFile(window, true);
  if (file.empty()) return;
  TellIfUnwritten(SaveTabFile(side, file, bothSides), file);
  for (const Side each : kSides)
    if (SamePath(Panel(each).GetPanelFullPath(), FolderOf(file))) RereadPanel(each);
}

void Load(QWidget* window, Side side, bool keepCurrent) {
  if (const std::string file = ChooseTabFile(window, false); !file.empty())
    LoadTabFile(side, file, keepCurrent);
}

void Run(Item item, QWidget* window, Side side, int index) {
  switch (item) {
    case kDuplicate:
      return DuplicateTab(side, index);
    case kRenameOrLock:
      return AskForName(window, side, index);
    case kLock:
      return ToggleTabLock(side, index);
    case kCopyToOtherPanel:
      return CopyTabToOtherSide(side, index, CurrentSettings()->tabs.openInForeground);
    case kSave:
    case kSaveBothSides:
      return Save(window, side, item == kSaveBothSides);
    case kLoadAndKeep:
    case kLoadAndReplace:
      return Load(window, side, item == kLoadAndKeep);
    case kClose:
      return CloseDirTab(side, index);
    case kCloseAll:
      return CloseInactiveTabs(side);
    case kSeparator:
      return;
  }
}

}  // namespace

void ShowTabMenu(QWidget* window, Side side, int index, const QPoint& at) {
  const TabList& list = Tabs(side);
  if (!TabsEnabled() || !list.Has(index)) return;
  QMenu menu(window);
  for (const Item item : kItems) {
    QAction* action = item == kSeparator ? menu.addSeparator() : menu.addAction(ToQt(LoadLangString(item)));
    action->setData(item);
    action->setCheckable(item == kLock && list.tabs[index].locked);
    action->setChecked(true);
    action->setEnabled((item != kClose && item != kCloseAll) || list.Count() > 1);
  }
  GiveMenuLetters(menu);
  const QAction* chosen = menu.exec(at);
  if (chosen && list.Has(index)) Run(static_cast<Item>(chosen->data().toInt()), window, side, index);
}
