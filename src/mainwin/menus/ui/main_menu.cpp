#include "mainwin/menus/ui/main_menu.h"

#include <QApplication>

#include "commands/commands.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "foundation/ui/keys.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/menus/menu_state.h"

namespace {

constexpr char kCaption[] = "caption";  // property: as the script has it

}  // namespace

QAction* AddCommand(QMenu& menu, std::string_view caption, int command) {
  QAction* item = menu.addAction(ToQt(caption));
  item->setData(command);
  item->setProperty(kCaption, ToQt(caption));
  QObject::connect(item, &QAction::triggered, [command] {
    ExecuteCommand({.number = command, .modifiers = HeldKeys(QApplication::keyboardModifiers())});
  });
  return item;
}

MainMenu::MainMenu(QMenuBar& bar, const Menu& menu) : Items(menu) {
  bar.clear();
  for (const MenuItem& item : menu) {
    if (item.kind == MenuItem::Kind::Command) {
      QAction* action = AddCommand(*new QMenu(&bar), item.caption, item.command);
      action->setEnabled(item.enabled);
      bar.addAction(action);
    } else if (item.kind != MenuItem::Kind::Separator) {
      AddPopup(*bar.addMenu(ToQt(item.caption)), item);
    }
  }
}

void MainMenu::AddPopup(QMenu& popup, const MenuItem& item) {
  if (item.kind == MenuItem::Kind::StartMenu) start_ = &popup;
  QObject::connect(&popup, &QMenu::aboutToShow, [this, &popup] { ShowState(popup); });
  Fill(popup, item.items);
}

void MainMenu::Fill(QMenu& menu, const std::vector<MenuItem>& items) {
  for (const MenuItem& item : items) {
    if (item.kind == MenuItem::Kind::Separator)
      menu.addSeparator();
    else if (item.kind != MenuItem::Kind::Command)
      AddPopup(*menu.addMenu(ToQt(item.caption)), item);
    else if (item.entry && !item.command)
      QObject::connect(menu.addAction(ToQt(item.caption)), &QAction::triggered, [this, entry = item.entry] {
        RunStartEntry(entry, HeldKeys(QApplication::keyboardModifiers()));
      });
    else
      AddCommand(menu, item.caption, item.command)->setEnabled(item.enabled);
  }
}

void MainMenu::SetStartMenu(UserMenu menu, bool allowed) {
  startMenu_ = std::move(menu);
  if (!start_) return;
  start_->clear();
  qDeleteAll(start_->findChildren<QMenu*>(Qt::FindDirectChildrenOnly));
  start_->menuAction()->setVisible(allowed);
  if (!allowed) return;
  Fill(*start_, startMenu_.items);
  if (!startMenu_.items.empty()) start_->addSeparator();
  AddCommand(*start_, LoadLangString(text::kChangeStartMenu), cm_ChangeStartMenu);
  AddCommand(*start_, LoadLangString(text::kChangeMainMenu), cm_ChangeMainMenu);
}

void MainMenu::RunStartEntry(int entry, const Modifiers& held) const {
  RunUserEntry(startMenu_.entries, entry, held);
}

void MainMenu::ShowState(const QMenu& menu) const {
  CommandKeys keys = Keys ? Keys() : CommandKeys();
  for (QAction* item : menu.actions()) {
    const int command = item->data().toInt();
    if (command == 0) continue;
    const std::string own = CommandCaption(command), key = keys[command];
    QString caption = own.empty() ? item->property(kCaption).toString() : ToQt(own);
    if (!key.empty() && !caption.contains('\t')) caption += "\t" + ToQt(key);
    item->setText(caption);
    const bool marked = CommandMark(command).value_or(false);
    item->setCheckable(marked);  // no empty boxes beside the others
    item->setChecked(marked);
    item->setEnabled(CommandEnabled(command).value_or(item->isEnabled()));
  }
}
