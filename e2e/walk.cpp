// A whole session with real keys and a real mouse: starts the program as its users do, drives it with xdotool
// and looks at its state from inside. Waits for states, never for times.
//
// Run by run.sh. Without arguments it prepares folders and runs the parts of the walk one after the other,
// each in a process of its own.
#include <QLabel>
#include <QScreen>
#include <QWidget>
#include <algorithm>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <string>
#include <thread>
#include <vector>

#include "app/program.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/ui/main_window.h"
#include "platform/paths.h"
#include "platform/termination.h"

namespace {

namespace fs = std::filesystem;

const fs::path& Home() {
  static const fs::path home = std::getenv("HOME");
  return home;
}

// Everything below runs beside the program and looks at it through InWindow.

[[noreturn]] void Fail(const std::string& what) {
  const fs::path picture = fs::temp_directory_path() / "zarvane-walk.png";
  InWindow([&] { return QGuiApplication::primaryScreen()->grabWindow(0).save(picture.c_str()); });
  std::printf("Waited in vain: %s (see %s)\n", what.c_str(), picture.c_str());
  std::fflush(stdout);
  EndProcess(1);
}

void WaitFor(const std::string& what, const std::function<bool()>& reached) {
  constexpr auto kPatience = std::chrono::seconds(20);
  std::printf("  %s\n", what.c_str());
  std::fflush(stdout);
  const auto end = std::chrono::steady_clock::now() + kPatience;
  while (!InWindow(reached)) {
    if (std::chrono::steady_clock::now() > end) Fail(what);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
}

void Tool(const std::string& arguments) {
  if (std::system(("xdotool " + arguments).c_str()) != 0) Fail("xdotool " + arguments);
}

void Press(const std::string& keys) {
  Tool("key " + keys);
}

void Type(const std::string& text) {
  Tool("type --delay 0 '" + text + "'");
}

TZARVANE& Window() {
  return *static_cast<TZARVANE*>(MainWindow());
}

void MouseTo(const std::function<QPoint()>& place) {
  const QPoint point = InWindow(place);
  Tool("mousemove --sync " + std::to_string(point.x()) + " " + std::to_string(point.y()));
}

std::string HostFolder(int side) {
  std::string folder = HostPath(Panel(side).GetPanelDir());
  if (folder.size() > 1 && folder.ends_with('/')) folder.pop_back();
  return folder;
}

std::string CursorName(int side) {
  const tfileitem* item = Panel(side).CursorItem();
  return item ? item->Name : "";
}

void WaitForFolder(int side, const fs::path& folder) {
  WaitFor((side == 1 ? "the left panel shows " : "the right panel shows ") + folder.string(),
          [=] { return HostFolder(side) == folder && Panel(side).List().Count() > 0; });
}

void WaitForCursor(int side, const std::string& name) {
  WaitFor("the cursor stands on " + name, [=] { return CursorName(side) == name; });
}

QPoint RowPoint(int side, const std::string& name) {
  const PanelState& panel = Panel(side);
  const Rect row = panel.rows.RowRect(panel.List().FindItemExact(name));
  return Window().Panels[side]->List->viewport()->mapToGlobal(QPoint(row.x + 40, row.y + row.height / 2));
}

void WaitForSelected(int side, const std::vector<std::string>& names) {
  WaitFor(std::to_string(names.size()) + " selected", [=] { return Panel(side).SelectedNames() == names; });
}

void WaitForFile(const fs::path& file) {
  WaitFor(file.string() + " is there", [=] { return fs::exists(file); });
}

void WaitForWindow() {
  while (!MainWindow()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  WaitFor("the window has the keyboard", [] { return QApplication::activeWindow() == MainWindow(); });
}

const fs::path kLeft = Home() / "left", kRight = Home() / "right", kFrom = Home() / "from",
               kTo = Home() / "to";
// As people and foreign systems write them; the last one is no UTF-8.
const std::vector<std::string> kHardNames = {"two words.txt", "say \"no\".txt", "Größe.txt",
                                             "bro\xFFken.txt"};

std::string Contents(const fs::path& file) {
  std::ifstream stream(file);
  return {std::istreambuf_iterator<char>(stream), {}};
}

void WaitForQuestion(const std::string& text) {
  WaitFor("a dialog says " + text, [=] {
    const QWidget* top = TopmostDialog(MainWindow());
    if (top == MainWindow() || !top->isActiveWindow()) return false;
    const auto labels = top->findChildren<QLabel*>();
    return std::any_of(labels.begin(), labels.end(),
                       [&](const QLabel* label) { return FromQt(label->text()).find(text) != text.npos; });
  });
}

// For good: while several windows close, the desktop may take it away once more.
void WaitForList() {
  constexpr auto kForGood = std::chrono::milliseconds(600);
  auto since = std::chrono::steady_clock::now();
  WaitFor("the list has the keyboard", [&] {
    const auto now = std::chrono::steady_clock::now();
    if (!Window().isActiveWindow() || !Window().Panels[ActivePanel()]->List->hasFocus()) since = now;
    return now - since > kForGood;
  });
}

void WaitUntilGone(const fs::path& file) {
  WaitFor(file.string() + " is gone", [=] { return !fs::exists(fs::symlink_status(file)); });
}

// The steps

void WalkFolders() {
  WaitForWindow();
  WaitForFolder(1, kLeft);
  WaitForFolder(0, kRight);
  Press("Down Return");
  WaitForFolder(1, kLeft / "alpha");
  Press("BackSpace");
  WaitForCursor(1, "alpha");
  Press("Tab Down Return");
  WaitForFolder(0, kRight / "gamma");
  Press("ctrl+Prior Tab");
  WaitForFolder(0, kRight);
}

void Select() {
  Press("End Insert");
  WaitForSelected(1, {"two.txt"});
  Press("ctrl+a");
  WaitForSelected(1, {"one.txt", "program", "three.txt", "two.txt"});
  Press("ctrl+KP_Subtract");
  WaitForSelected(1, {});
  for (const char* name : {"one.txt", "three.txt"}) {
    MouseTo([=] { return RowPoint(1, name); });
    Tool("click 3");
  }
  WaitForSelected(1, {"one.txt", "three.txt"});
  Press("ctrl+KP_Subtract");
  MouseTo([] { return RowPoint(1, "beta"); });
  Tool("click --repeat 2 --delay 60 1");
  WaitForFolder(1, kLeft / "beta");
  Press("BackSpace");
  WaitForCursor(1, "beta");
}

void Search() {
  Press("ctrl+alt+t");
  WaitForCursor(1, "three.txt");
  Press("w");
  WaitForCursor(1, "two.txt");
  Press("Escape");
  WaitFor("the list has the keyboard", [] { return Window().Panels[1]->List->hasFocus(); });
}

void Run() {
  Press("ctrl+alt+p");
  WaitForCursor(1, "program");
  Press("Escape Return");
  WaitForFile(kLeft / "it ran");
  Press("ctrl+alt+o");
  WaitForCursor(1, "one.txt");
  Press("Escape Return");
  WaitForFile(Home() / "opened one.txt");
}

void WaitForDialog(bool open) {
  WaitFor(open ? "a dialog asks" : "no dialog is open", [=] {
    const QWidget* window = QApplication::activeWindow();
    return open ? window && window != MainWindow() : window == MainWindow();
  });
}

void WorkWithFiles() {
  Press("F7");
  WaitForDialog(true);
  Type("made");
  Press("Return");
  WaitForFile(kLeft / "made");
  WaitForDialog(false);

  MouseTo([] { return RowPoint(1, "three.txt"); });
  Tool("click 1");
  WaitForCursor(1, "three.txt");
  Press("F5");
  WaitForDialog(true);
  Press("Return");
  WaitForFile(kRight / "three.txt");
  WaitFor("the right panel shows the copy", [] { return Panel(0).List().FindItemExact("three.txt") >= 0; });
  WaitForDialog(false);

  Press("Delete");
  WaitForDialog(true);
  Press("Return");
  WaitFor("it has gone on the left", [] { return Panel(1).List().FindItemExact("three.txt") < 0; });
  WaitForDialog(false);
}

void UseCommandLine() {
  Type("echo text >typed.txt");
  Press("Return");
  WaitForFile(kLeft / "typed.txt");
  WaitFor("the panel shows the new file", [] { return Panel(1).List().FindItemExact("typed.txt") >= 0; });
  Type("cd alpha");
  Press("Return");
  WaitForFolder(1, kLeft / "alpha");
  Press("Escape Down");
  WaitForCursor(1, "inner.txt");
}

void EditPath() {
  MouseTo([] {
    const QWidget* path = Window().Panels[1]->Path;
    return path->mapToGlobal(path->rect().center());
  });
  // A click that may only have brought the window to the front does not edit.
  std::this_thread::sleep_for(std::chrono::milliseconds(400));
  Tool("click 1");
  WaitFor("the path can be edited",
          [] { return QApplication::focusWidget()->parentWidget() == Window().Panels[1]->Path; });
  Type((kRight / "gamma").string());
  Press("Return");
  WaitForFolder(1, kRight / "gamma");
  Press("alt+Left");
  WaitForFolder(1, kLeft / "alpha");
}

void SwitchViews() {
  Press("ctrl+F1");
  WaitFor("the view is brief", [] { return Panel(1).rows.ColumnWidth() > 0; });
  Press("ctrl+F2");
  WaitFor("the view is full", [] { return Panel(1).rows.ColumnWidth() == 0; });
  Press("ctrl+F6");
  WaitFor("the largest come first", [] { return Panel(1).sortType == kSortSize; });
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
          [] { return Window().Panels[1]->width() < Window().Panels[0]->width() - 150; });
}

void OpenMenus() {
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
}

void CopyFiles() {
  WaitForWindow();
  WaitForFolder(1, kFrom);
  WaitForFolder(0, kTo);
  Press("ctrl+a F5");
  WaitForQuestion("Copy 4 file(s) to");
  Press("Return");
  for (const std::string& name : kHardNames) WaitForFile(kTo / name);
  WaitFor("the other panel shows them", [] { return Panel(0).List().Count() == 5; });
  WaitForSelected(1, {});
  WaitForList();
}

void AnswerWhetherToOverwrite() {
  for (const std::string& name : kHardNames) std::ofstream(kFrom / name) << "changed";
  Press("ctrl+a F5");
  WaitForQuestion("Copy 4 file(s) to");
  Press("Return");
  WaitForQuestion("Overwrite:");
  Press("alt+s");  // the first one
  WaitForQuestion("Größe.txt");
  Press("alt+a");
  WaitForList();
  int changed = 0;
  for (const std::string& name : kHardNames) changed += Contents(kTo / name) == "changed";
  if (changed != 3) Fail("three changed files");
}

void MoveByMask() {
  Press("ctrl+a F6");
  WaitForQuestion("Move 4 file(s) to");
  Press("End BackSpace BackSpace BackSpace");
  Type("*.bak");
  Press("Return");
  WaitForFile(kTo / "two words.bak");
  WaitUntilGone(kFrom / "two words.txt");
  WaitFor("the panel is empty", [] { return Panel(1).List().Count() == 1; });
  WaitForList();
}

void MakeFolderAndRenameIt() {
  Press("F7");
  WaitForQuestion("New directory");
  Type("9:30 \"new\"");
  Press("Return");
  WaitForFile(kFrom / "9:30 \"new\"");
  WaitFor("the cursor stands on it", [] { return Panel(1).rows.Cursor() == 1; });
  WaitForList();
  Press("shift+F6 ctrl+a");
  Type("renamed");
  Press("Return");
  WaitForCursor(1, "renamed");
  WaitForList();
}

void DeleteFiles() {
  std::ofstream(kFrom / "renamed/inside") << "x";
  Press("F8");
  WaitForQuestion("delete the selected directory renamed?");
  Press("Return");
  WaitForQuestion("is not empty!");
  Press("Return");
  WaitUntilGone(kFrom / "renamed");
  WaitForFile(Home() / ".local/share/Trash/files/renamed/inside");
  WaitForList();
  Press("Tab ctrl+a shift+F8");
  WaitForQuestion("delete the 8 selected files");
  Press("Return");
  WaitFor("the right panel is empty", [] { return Panel(0).List().Count() == 1; });
  WaitForList();
}

// The title of a second instance would bear its number.
void FindEverythingAgain() {
  WaitForWindow();
  WaitForFolder(1, kLeft / "alpha");
  WaitForFolder(0, kRight);
  WaitFor("the largest come first", [] { return Panel(1).sortType == kSortSize; });
  WaitFor("the title bears no number", [] { return !Window().windowTitle().startsWith('['); });
  Press("alt+F8");
  WaitFor("the last command is remembered", [] { return Window().CmdLine->itemText(0) == "cd alpha"; });
  Press("Escape Escape");
}

void TakePathsOfASecondStart() {
  const std::string self = fs::read_symlink("/proc/self/exe");
  if (std::system((self + " program /o " + (kLeft / "beta").string()).c_str()) != 0) Fail("a second start");
  WaitForFolder(1, kLeft / "beta");
}

// Saves without a question, whatever is open.
void EndWithTheSession() {
  WaitForFolder(1, kRight / "gamma");
  Press("F7");
  WaitForDialog(true);
  std::raise(SIGTERM);
}

void FindWhatWasSavedLast() {
  WaitForWindow();
  WaitForFolder(1, kRight / "gamma");
}

void Quit() {
  Press("alt+F4");
}

void BeKilled() {
  EndProcess(0);
}

struct Part {
  const char* name;
  std::string arguments;  // of the program
  std::vector<void (*)()> steps;
};
const Part kParts[] = {
    {"session",
     "$HOME/left $HOME/right",
     {WalkFolders, Select, Search, Run, WorkWithFiles, UseCommandLine, EditPath, SwitchViews, DragDivider,
      OpenMenus, Quit}},
    {"killed", "$HOME/right/gamma", {WaitForWindow, BeKilled}},
    {"again", "", {FindEverythingAgain, TakePathsOfASecondStart, Quit}},
    {"ended from outside", "$HOME/right/gamma", {WaitForWindow, EndWithTheSession}},
    {"at last", "", {FindWhatWasSavedLast, Quit}},
    {"files",
     "$HOME/from $HOME/to",
     {CopyFiles, AnswerWhetherToOverwrite, MoveByMask, MakeFolderAndRenameIt, DeleteFiles, Quit}},
};

// A program, and another one that opens texts.
void MakePrograms() {
  const auto make = [](const fs::path& file, const std::string& script) {
    std::ofstream(file) << "#!/bin/sh\n" << script << "\n";
    fs::permissions(file, fs::perms::owner_all);
  };
  make(kLeft / "program", "touch 'it ran'");
  make(Home() / "opener", "touch \"$HOME/opened $(basename \"$1\")\"");
  const fs::path applications = Home() / ".local/share/applications";
  fs::create_directories(applications);
  std::ofstream(applications / "opener.desktop")
      << "[Desktop Entry]\nType=Application\nName=Opener\nMimeType=text/plain;\nExec=" << Home().string()
      << "/opener %f\n";
  std::ofstream(applications / "mimeapps.list") << "[Default Applications]\ntext/plain=opener.desktop\n";
}

void MakeFolders() {
  for (const fs::path& folder : {kLeft / "alpha", kLeft / "beta", kRight / "gamma", kFrom, kTo})
    fs::create_directories(folder);
  for (const std::string& name : kHardNames) std::ofstream(kFrom / name) << "first";
  for (const char* file : {"one.txt", "three.txt", "two.txt", "alpha/inner.txt"})
    std::ofstream(kLeft / file) << file;
  MakePrograms();
}

int RunParts(const std::string& self) {
  MakeFolders();
  for (const Part& part : kParts) {
    std::printf("%s\n", part.name);
    std::fflush(stdout);
    if (std::system((self + " '" + part.name + "' " + part.arguments).c_str()) != 0) return 1;
  }
  return 0;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 2) return RunParts(argv[0]);
  std::thread driver([&] {
    for (const Part& part : kParts)
      if (part.name == std::string(argv[1]))
        for (const auto& step : part.steps) step();
  });
  const int exitCode = ZarvaneMain(argc - 1, argv + 1);
  driver.join();
  return exitCode;
}
