// The menu bar, built from a menu script.
#pragma once

#include <QMenu>
#include <QMenuBar>
#include <string_view>

#include "mainwin/menu_script.h"

class MainMenu {
 public:
  MainMenu(QMenuBar& bar, const Menu& menu);
  QMenu* StartItem() const { return start_; }  // the user's own entries go here

 private:
  void Fill(QMenu& menu, const MenuItem& popup);
  QMenu* start_ = nullptr;
};

// An item that runs a command with the modifiers held at the click.
QAction* AddCommand(QMenu& menu, std::string_view caption, int command);
