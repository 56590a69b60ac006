// Walking, selecting, running, the command line and the menus; then the ways in which the program ends and
// what its next start finds.
#include <chrono>
#include <csignal>
#include <fstream>
#include <thread>

#include "commands/subsystem.h"
#include "driver.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/menus/menu_script.h"
#include "platform/process/termination.h"

namespace {

const fs::path kLeftFolder = Home() / "left", kRightFolder = Home() / "right";

void WalkFolders() {
  WaitForWindow();
  WaitForFolder(kLeft, kLeftFolder);
  WaitForFolder(kRight, kRightFolder);
  Press("Down Return");
  WaitForFolder(kLeft, kLeftFolder / "alpha");
  Press("BackSpace");
  WaitForCursor(kLeft, "alpha");
  Press("Tab Down Return");
  WaitForFolder(kRight, kRightFolder / "gamma");
  Press("ctrl+Prior Tab");
  WaitForFolder(kRight, kRightFolder);
}

void Select() {
  Press("End Insert");
  WaitForSelected(kLeft, {"two.txt"});
  Press("ctrl+a");
  WaitForSelected(kLeft, {"one.txt", "program", "three.txt", "two.txt"});
  Press("ctrl+KP_Subtract");
  WaitForSelected(kLeft, {});
  for (const char* name : {"one.txt", "three.txt"}) {
    MouseTo([=] { return RowPoint(kLeft, name); });
    Tool("click 3");
  }
  WaitForSelected(kLeft, {"one.txt", "three.txt"});
  Press("ctrl+KP_Subtract");
  MouseTo([] { return RowPoint(kLeft, "beta"); });
  Tool("click --repeat 2 --delay 60 1");
  WaitForFolder(kLeft, kLeftFolder / "beta");
  Tool("click 8");  // the buttons under the thumb
  WaitForFolder(kLeft, kLeftFolder);
  Tool("click 9");
  WaitForFolder(kLeft, kLeftFolder / "beta");
  Press("BackSpace");
  WaitForCursor(kLeft, "beta");
}

void Search() {
  Press("ctrl+alt+t");
  WaitForCursor(kLeft, "three.txt");
  Press("w");
  WaitForCursor(kLeft, "two.txt");
  Press("Escape ctrl+alt+t ctrl+alt+h");
  WaitForCursor(kLeft, "three.txt");
  Press("Escape");
  WaitFor("the list has the keyboard", [] { return Window().Panels[kLeft]->List->hasFocus(); });
}

void Run() {
  Press("ctrl+alt+p");
  WaitForCursor(kLeft, "program");
  Press("Escape Return");
  WaitForFile(kLeftFolder / "it ran");
  Press("ctrl+alt+o");
  WaitForCursor(kLeft, "one.txt");
  Press("Escape Return");
  WaitForFile(Home() / "opened one.txt");
}

void WorkWithFiles() {
  Press("F7");
  WaitForDialog(true);
  Type("made");
  Press("Return");
  WaitForFile(kLeftFolder / "made");
  WaitForDialog(false);

  MouseTo([] { return RowPoint(kLeft, "three.txt"); });
  Tool("click 1");
  WaitForCursor(kLeft, "three.txt");
  Press("F5");
  WaitForDialog(true);
  Press("Return");
  WaitForFile(kRightFolder / "three.txt");
  WaitFor("the right panel shows the copy",
          [] { return Panel(kRight).List().FindItemExact("three.txt") >= 0; });
  WaitForDialog(false);

  Press("Delete");
  WaitForDialog(true);
  Press("Return");
  WaitFor("it has gone on the left", [] { return Panel(kLeft).List().FindItemExact("three.txt") < 0; });
  WaitForDialog(false);
}

void UseCommandLine() {
  Type("echo text >typed.txt");
  Press("Return");
  WaitForFile(kLeftFolder / "typed.txt");
  WaitFor("the panel shows the new file", [] { return Panel(kLeft).List().FindItemExact("typed.txt") >= 0; });
  Type("cd alpha");
  Press("Return");
  WaitForFolder(kLeft, kLeftFolder / "alpha");
  Press("Escape Down");
  WaitForCursor(kLeft, "inner.txt");
}

void EditPath() {
  MouseTo([] {
    const QWidget* path = Window().Panels[kLeft]->Path;
    return path->mapToGlobal(path->rect().center());
  });
  // A click that may only have brought the window to the front does not edit.
  std::this_thread::sleep_for(std::chrono::milliseconds(400));
  Tool("click 1");
  WaitFor("the path can be edited",
          [] { return QApplication::focusWidget()->parentWidget() == Window().Panels[kLeft]->Path; });
  Type((kRightFolder / "gamma").string());
  Press("Return");
  WaitForFolder(kLeft, kRightFolder / "gamma");
  Press("alt+Left");
  WaitForFolder(kLeft, kLeftFolder / "alpha");
}

void SwitchViews() {
  Press("ctrl+F1");
  WaitFor("the view is brief", [] { return Panel(kLeft).rows.ColumnWidth() > 0; });
  Press("ctrl+F2");
  WaitFor("the view is full", [] { return Panel(kLeft).rows.ColumnWidth() == 0; });
  Press("ctrl+F6");
  WaitFor("the largest come first", [] { return Panel(kLeft).sortType == kSortSize; });
}

void DragDivider() {
  const auto at = [](int x) {
    return [x] { return Window().SplitPanel->mapToGlobal(QPoint(1 + x, Window().SplitPanel->height() / 2)); };
  };
  MouseTo(at(0));
  Tool("mousedown 1");
  MouseTo(at(-100));
  Tool("mouseup 1");
  WaitFor("the left panel is narrower",
          [] { return Window().Panels[kLeft]->width() < Window().Panels[kRight]->width() - 150; });
}

void OpenMenus() {
  Type("echo");
  Press("F10");
  for (const QAction* item : InWindow([] { return Window().menuBar()->actions(); })) {
    WaitFor("menu " + FromQt(item->text()), [=] {
      const QWidget* open = QApplication::activePopupWidget();
      return open && open == item->menu();
    });
    Press("Right");
  }
  Press("Escape Escape");
  WaitFor("no menu is open", [] { return !QApplication::activePopupWidget(); });
  WaitFor("the keyboard has left the menus", [] { return !Window().menuBar()->hasFocus(); });
  WaitFor("the typed command is still there", [] { return Window().CmdLine->currentText() == "echo"; });
  Press("Escape");
  WaitFor("it is gone", [] { return Window().CmdLine->currentText().isEmpty(); });
}

void ExpectHandler(int command) {
  if (!InWindow([=] { return FindCommand(command) != nullptr; }))
    Fail("a handler for command " + std::to_string(command));
}

void ExpectHandlers(const Menu& menu) {
  for (const MenuItem& item : menu) {
    if (item.kind == MenuItem::Kind::Command) ExpectHandler(item.command);
    ExpectHandlers(item.items);
  }
}

// Only the whole program has all subsystems. It has no web site, and no short names to switch to.
void FindEveryCommandHandled() {
  for (const int command : kNamedCommands)
    if (command != cm_WebSite && command != cm_LongNames) ExpectHandler(command);
  for (const int command : {kFindFilesFrom, kPressDriveButton, kFirstStartEntry, kLastStartEntry})
    ExpectHandler(command);
  ExpectHandlers(BuiltInMenu());
}

// The title of a second instance would bear its number.
void FindEverythingAgain() {
  WaitForWindow();
  WaitForFolder(kLeft, kLeftFolder / "alpha");
  WaitForFolder(kRight, kRightFolder);
  WaitFor("the largest come first", [] { return Panel(kLeft).sortType == kSortSize; });
  WaitFor("the title bears no number", [] { return !Window().windowTitle().startsWith('['); });
  Press("alt+F8");
  WaitFor("the last command is remembered", [] { return Window().CmdLine->itemText(0) == "cd alpha"; });
  Press("Escape Escape");
}

void TakePathsOfASecondStart() {
  const std::string self = "'" + fs::read_symlink("/proc/self/exe").string() + "'";
  if (std::system((self + " program /o " + (kLeftFolder / "beta").string()).c_str()) != 0)
    Fail("a second start");
  WaitForFolder(kLeft, kLeftFolder / "beta");
}

// Saves without a question, whatever is open.
void EndWithTheSession() {
  WaitForFolder(kLeft, kRightFolder / "gamma");
  Press("F7");
  WaitForDialog(true);
  std::raise(SIGTERM);
}

void FindWhatWasSavedLast() {
  WaitForWindow();
  WaitForFolder(kLeft, kRightFolder / "gamma");
}

void BeKilled() {
  EndProcess(0);
}

const std::vector<Session> kSessions = {
    {"session",
     "$HOME/left $HOME/right",
     {WalkFolders, Select, Search, Run, WorkWithFiles, UseCommandLine, EditPath, SwitchViews, DragDivider,
      OpenMenus, FindEveryCommandHandled, Quit}},
    {"killed", "$HOME/right/gamma", {WaitForWindow, BeKilled}},
    {"again", "", {FindEverythingAgain, TakePathsOfASecondStart, Quit}},
    {"ended from outside", "$HOME/right/gamma", {WaitForWindow, EndWithTheSession}},
    {"at last", "", {FindWhatWasSavedLast, Quit}},
};

// A program, and another one that opens texts.
void MakePrograms() {
  const auto make = [](const fs::path& file, const std::string& script) {
    std::ofstream(file) << "#!/bin/sh\n" << script << "\n";
    fs::permissions(file, fs::perms::owner_all);
  };
  make(kLeftFolder / "program", "touch 'it ran'");
  make(Home() / "opener", "touch \"$HOME/opened $(basename \"$1\")\"");
  const fs::path applications = Home() / ".local/share/applications";
  fs::create_directories(applications);
  std::ofstream(applications / "opener.desktop")
      << "[Desktop Entry]\nType=Application\nName=Opener\nMimeType=text/plain;\nExec=" << Home().string()
      << "/opener %f\n";
  std::ofstream(applications / "mimeapps.list") << "[Default Applications]\ntext/plain=opener.desktop\n";
}

void MakeFolders() {
  for (const fs::path& folder : {kLeftFolder / "alpha", kLeftFolder / "beta", kRightFolder / "gamma"})
    fs::create_directories(folder);
  for (const char* file : {"one.txt", "three.txt", "two.txt", "alpha/inner.txt"})
    std::ofstream(kLeftFolder / file) << file;
  MakePrograms();
}

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(argc, argv, MakeFolders, kSessions);
}
