// A whole session with real keys and a real mouse: starts the program as its users do, drives it with xdotool
// and looks at its state from inside. Waits for states, never for times.
//
// Run by run.sh. Without arguments it prepares folders and runs the parts of the walk one after the other,
// each in a process of its own.
#include <QScreen>
#include <QWidget>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <thread>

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

void WaitForWindow() {
  while (!MainWindow()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  WaitFor("the window has the keyboard", [] { return QApplication::activeWindow() == MainWindow(); });
}

void Quit() {
  Press("alt+F4");
}

// The parts

void First() {
  const fs::path left = Home() / "left", right = Home() / "right";
  WaitForWindow();
  WaitForFolder(1, left);
  WaitForFolder(0, right);
  Press("Down Return");
  WaitForFolder(1, left / "alpha");
  Quit();
}

void Again() {
  WaitForWindow();
  WaitForFolder(1, Home() / "left" / "alpha");
  WaitForFolder(0, Home() / "right");
  Quit();
}

struct Part {
  const char* name;
  void (*run)();
  std::string arguments;  // of the program
};
const Part kParts[] = {
    {"first", First, "$HOME/left $HOME/right"},
    {"again", Again, ""},
};

void MakeFolders() {
  for (const char* folder : {"left/alpha", "left/beta", "right/gamma"})
    fs::create_directories(Home() / folder);
  for (const char* file : {"one.txt", "three.txt", "two.txt"}) std::ofstream(Home() / "left" / file) << file;
  std::ofstream(Home() / "left/alpha/inner.txt") << "inner";
}

int RunParts(const std::string& self) {
  MakeFolders();
  for (const Part& part : kParts) {
    std::printf("%s\n", part.name);
    std::fflush(stdout);
    if (std::system((self + " " + part.name + " " + part.arguments).c_str()) != 0) return 1;
  }
  return 0;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc < 2) return RunParts(argv[0]);
  for (const Part& part : kParts) {
    if (part.name != std::string(argv[1])) continue;
    std::thread driver(part.run);
    const int exitCode = ZarvaneMain(argc - 1, argv + 1);
    driver.join();
    return exitCode;
  }
  return 1;
}
