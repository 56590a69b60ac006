#include "mainwin/input/ui/user_input.h"

#include "foundation/settings.h"
#include "foundation/ui/dialog.h"
#include "mainwin/menus/ui/main_menu.h"
#include "mainwin/ui/main_window.h"

UserInput::UserInput(TZARVANE& window)
    : Keys(window), Events(window), CommandLine(window), Renaming(window), Wheel(window), window_(window) {
  Keys.OnCursorMoved = [this](Side side) { Events.CursorMoved(side); };
  for (PanelWidget* panel : window.Panels) {
    panel->List->OnText = [this](const QString& text) { Keys.TypeText(text); };
    panel->List->ComposingLine = [this] { return Keys.ComposingLine(); };
  }
  window.OnMenuMade = [this] { ReadUserMenu(); };
  ReadUserMenu();
}

void UserInput::ReadUserMenu() {
  const CommandNames names = CommandNames::Load();
  UserMenu menu = MakeUserMenu(ReadEntries(MainSettings(), kStartMenu), names);
  const bool allowed = !(CurrentSettings()->restrictInterface & kNoStartMenu);
  ShortcutTable shortcuts(MainSettings().Section("Shortcuts"), names);
  if (allowed)
    for (const Shortcut& key : menu.keys) shortcuts.Add(key);
  Keys.SetShortcuts(std::move(shortcuts));
  window_.Menu->Keys = [this] { return Keys.MenuKeys(); };
  window_.Menu->SetStartMenu(std::move(menu), allowed);
}
