#include "mainwin/ui/main_menu.h"

#include <QApplication>

#include "foundation/ui/keys.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/commands.h"

QAction* AddCommand(QMenu& menu, std::string_view caption, int command) {
  QAction* item = menu.addAction(ToQt(caption));
  item->setData(command);
  QObject::connect(item, &QAction::triggered, [command] {
    ExecuteCommand({.number = command, .modifiers = HeldKeys(QApplication::keyboardModifiers())});
  });
  return item;
}

MainMenu::MainMenu(QMenuBar& bar, const Menu& menu) {
  bar.clear();
  for (const MenuItem& item : menu) {
    if (item.kind == MenuItem::Kind::Command)
      bar.addAction(AddCommand(*new QMenu(&bar), item.caption, item.command));
    else if (item.kind != MenuItem::Kind::Separator)
      Fill(*bar.addMenu(ToQt(item.caption)), item);
  }
}

void MainMenu::Fill(QMenu& menu, const MenuItem& popup) {
  if (popup.kind == MenuItem::Kind::StartMenu) start_ = &menu;
  for (const MenuItem& item : popup.items) {
    if (item.kind == MenuItem::Kind::Separator)
      menu.addSeparator();
    else if (item.kind == MenuItem::Kind::Command)
      AddCommand(menu, item.caption, item.command)->setEnabled(item.enabled);
    else
      Fill(*menu.addMenu(ToQt(item.caption)), item);
  }
}
