// Tabs, button bar, start menu and hotlist are changed with keys and mouse, and are there after a restart.
#include <QApplication>

#include "driver.h"
#include "mainwin/buttonbar/ui/button_bar.h"
#include "panels/tabs/folder_tabs.h"
#include "panels/tabs/ui/tab_strip.h"

namespace {

const fs::path kWork = Home() / "work";

void WaitForTabs(Side side, const std::string& wanted) {
  WaitFor("the tabs " + wanted, [&] {
    std::string text;
    for (const DirTab& tab : Tabs(side).tabs)
      text += &tab == &Tabs(side).Current() ? "[" + tab.Text() + "]" : "(" + tab.Text() + ")";
    return text == wanted;
  });
}

void MouseToTab(int index) {
  MouseTo([=] {
    return Window().TabStrips[kLeft]->mapToGlobal(Window().TabStrips[kLeft]->TabRect(index).center());
  });
}

void MouseToButton(int index) {
  MouseTo([=] { return Window().ButtonBar->mapToGlobal(Window().ButtonBar->ButtonRect(index).center()); });
}

void WaitForMenu() {
  WaitFor("a menu", [] { return QApplication::activePopupWidget() != nullptr; });
}

void WaitForFocus(const char* name) {
  WaitFor(std::string("the keyboard in ") + name,
          [=] { return QApplication::focusWidget() && QApplication::focusWidget()->objectName() == name; });
}

void Begin() {
  WaitForWindow();
  WaitForList();
}

void ChangeTabs() {
  WaitForFolder(kLeft, kWork);
  Press("Down ctrl+Up Down ctrl+Up");
  WaitForTabs(kLeft, "[work](one)(two)");
  Press("ctrl+Tab");
  WaitForFolder(kLeft, kWork / "one");
  MouseToTab(2);
  Tool("mousedown 1");
  WaitForTabs(kLeft, "(work)(one)[two]");
  MouseToTab(0);
  Tool("mouseup 1");
  WaitForTabs(kLeft, "[two](work)(one)");
  MouseToTab(1);
  Tool("click 3");
  WaitForMenu();
  Press("Down Down Down Return");
  WaitForTabs(kLeft, "[two](*work)(one)");
  MouseToTab(2);
  Tool("mousedown 1");
  WaitForFolder(kLeft, kWork / "one");
  MouseTo([] { return Window().Panels[kRight]->Path->mapToGlobal(QPoint(20, 5)); });
  Tool("mouseup 1");
  WaitForTabs(kRight, "[work](one)");
  Press("ctrl+w");
  WaitForTabs(kLeft, "(two)[*work]");
}

void AddToHotlist() {
  Press("ctrl+d");
  WaitForMenu();
  Press("a");
  WaitForDialog(true);
  Press("Return");
  WaitForList();
}

void AddToStartMenu() {
  Press("alt+s");
  WaitForMenu();
  Press("Return");
  WaitForFocus("id_menupoints");
  Press("alt+a");
  WaitForQuestion("New title");
  Type("Mark");
  Press("Return");
  WaitForFocus("id_cmdline");
  Type("touch");
  Press("alt+p");
  Type("%Pmenu");
  Press("Return");
  WaitForList();
}

void AddButton() {
  MouseTo([] {
    return Window().ButtonBar->mapToGlobal(Window().ButtonBar->rect().bottomRight() - QPoint(20, 10));
  });
  Tool("click 3");
  WaitForMenu();
  Press("c");
  WaitForFocus("id_btn_bar");
  Press("alt+a");
  WaitForFocus("id_btn_command");
  Type("touch button");
  Press("alt+b shift+Left Return");
  WaitForList();
}

void UseAllOfThem() {
  WaitForTabs(kLeft, "(two)[*work]");
  WaitForTabs(kRight, "[work](one)");
  WaitForFolder(kLeft, kWork);
  MouseToButton(0);
  Tool("click 1");
  WaitForFile(kWork / "button");
  Press("ctrl+Tab");
  WaitForFolder(kLeft, kWork / "two");
  Press("alt+s");
  WaitForMenu();
  Press("Return");
  WaitForFile(kWork / "two/menu");
  Press("ctrl+d");
  WaitForMenu();
  Press("Down Return");
  WaitForFolder(kLeft, kWork);
}

void MakeFolders() {
  for (const char* name : {"one", "two"}) fs::create_directories(kWork / name);
}

const std::vector<Session> kSessions = {
    {"change", "$HOME/work $HOME/work", {Begin, ChangeTabs, AddToHotlist, AddToStartMenu, AddButton, Quit}},
    {"again", "", {Begin, UseAllOfThem, Quit}},
};

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(argc, argv, MakeFolders, kSessions);
}
