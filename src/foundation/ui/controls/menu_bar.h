// A menu bar that shows where the keyboard stands when no menu is open: after Alt alone, or after Esc in a
// menu. Some styles mark only the title of an open menu.
#pragma once

#include <QMenuBar>
#include <QStyleOptionMenuItem>
#include <QToolButton>

class MenuBar : public QMenuBar {
 public:
  MenuBar() {
    // The button for menus that find no room. The program's style has no icon for it (application.cpp).
    if (auto* more = findChild<QToolButton*>()) more->setArrowType(Qt::DownArrow);
  }

 protected:
  void initStyleOption(QStyleOptionMenuItem* option, const QAction* action) const override {
    QMenuBar::initStyleOption(option, action);
    if (hasFocus() && option->state & QStyle::State_Selected) option->state |= QStyle::State_Sunken;
  }
};
