// A menu bar that shows where the keyboard stands when no menu is open: after Alt alone, or after Esc in a
// menu. Some styles mark only the title of an open menu.
#pragma once

#include <QMenuBar>
#include <QStyleOptionMenuItem>

class MenuBar : public QMenuBar {
 protected:
  void initStyleOption(QStyleOptionMenuItem* option, const QAction* action) const override {
    QMenuBar::initStyleOption(option, action);
    if (hasFocus() && option->state & QStyle::State_Selected) option->state |= QStyle::State_Sunken;
  }
};
