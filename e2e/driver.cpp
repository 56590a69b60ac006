#include "driver.h"

#include <QKeyEvent>
#include <QLabel>
#include <QScreen>
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <thread>

#include "foundation/ui/await.h"
#include "foundation/ui/dialog.h"
#include "foundation/ui/qt_text.h"
#include "platform/paths.h"
#include "platform/process/termination.h"
#include "window_check.h"

const fs::path& Home() {
  static const fs::path home = std::getenv("HOME");
  return home;
}

void Fail(const std::string& what) {
  const fs::path picture =
      fs::temp_directory_path() / (fs::read_symlink("/proc/self/exe").filename().string() + ".png");
  InWindow([&] { return QGuiApplication::primaryScreen()->grabWindow(0).save(picture.c_str()); });
  std::printf("Waited in vain: %s (see %s)\n", what.c_str(), picture.c_str());
  std::fflush(stdout);
  EndProcess(1);
}

static void CheckActiveWindow() {
  const std::string flaws = InWindow([] {
    QWidget* window = QApplication::activeWindow();
    std::string all;
    if (window && window != MainWindow())
      for (const std::string& flaw : FlawsOf(*window)) all += "\n  " + flaw;
    return all;
  });
  if (!flaws.empty()) Fail("a window without flaws" + flaws);
}

// A window that waits for a job drops clicks and takes Esc for "cancel". It claims every key, also none.
static bool ActiveWindowWaits() {
  QWidget* window = QApplication::activeWindow();
  if (!window || !Awaiting()) return false;
  QKeyEvent noKey(QEvent::ShortcutOverride, 0, Qt::NoModifier);
  noKey.ignore();
  QApplication::sendEvent(window, &noKey);
  return noKey.isAccepted();
}

void WaitFor(const std::string& what, const std::function<bool()>& reached) {
  constexpr auto kPatience = std::chrono::seconds(20);
  std::printf("  %s\n", what.c_str());
  std::fflush(stdout);
  const auto end = std::chrono::steady_clock::now() + kPatience;
  while (!InWindow([&] { return !ActiveWindowWaits() && reached(); })) {
    if (std::chrono::steady_clock::now() > end) Fail(what);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  CheckActiveWindow();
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

static std::string HostFolder(Side side) {
  std::string folder = HostPath(Panel(side).GetPanelDir());
  if (folder.size() > 1 && folder.ends_with('/')) folder.pop_back();
  return folder;
}

std::string CursorName(Side side) {
  const tfileitem* item = Panel(side).CursorItem();
  return item ? item->Name : "";
}

void WaitForFolder(Side side, const fs::path& folder) {
  WaitFor((side == kLeft ? "the left panel shows " : "the right panel shows ") + folder.string(),
          [=] { return HostFolder(side) == folder && Panel(side).List().Count() > 0; });
}

void WaitForCursor(Side side, const std::string& name) {
  WaitFor("the cursor stands on " + name, [=] { return CursorName(side) == name; });
}

QPoint RowPoint(Side side, const std::string& name) {
  const PanelState& panel = Panel(side);
  const Rect row = panel.rows.RowRect(panel.List().FindItemExact(name));
  return Window().Panels[side]->List->viewport()->mapToGlobal(QPoint(row.x + 40, row.y + row.height / 2));
}

void WaitForSelected(Side side, const std::vector<std::string>& names) {
  WaitFor(std::to_string(names.size()) + " selected", [=] { return Panel(side).SelectedNames() == names; });
}

void WaitForFile(const fs::path& file) {
  WaitFor(file.string() + " is there", [=] { return fs::exists(file); });
}

void WaitForWindow() {
  while (!MainWindow()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  WaitFor("the window has the keyboard", [] { return QApplication::activeWindow() == MainWindow(); });
}

std::string Contents(const fs::path& file) {
  std::ifstream stream(file);
  return {std::istreambuf_iterator<char>(stream), {}};
}

static QString Unmarked(QString text) {
  return text.remove('&');
}

void WaitForQuestion(const std::string& text) {
  WaitFor("a dialog says " + text, [=] {
    const QWidget* top = TopmostDialog(MainWindow());
    const bool takesKeys = top->isActiveWindow() && !top->findChild<QObject*>("KeysAfterRest");
    if (top == MainWindow() || !takesKeys) return false;
    const auto labels = top->findChildren<QLabel*>();
    return std::any_of(labels.begin(), labels.end(), [&](const QLabel* label) {
      return Unmarked(label->text()).contains(Unmarked(ToQt(text)));
    });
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

void WaitForDialog(bool open) {
  WaitFor(open ? "a dialog asks" : "no dialog is open", [=] {
    const QWidget* window = QApplication::activeWindow();
    return open ? window && window != MainWindow() : window == MainWindow();
  });
}

void Quit() {
  Press("alt+F4");
}

int RunSessions(int argc, char** argv, void (*prepare)(), const std::vector<Session>& sessions) {
  if (argc < 2) {
    prepare();
    for (const Session& session : sessions) {
      std::printf("%s\n", session.name);
      std::fflush(stdout);
      const std::string line =
          session.environment + " '" + std::string(argv[0]) + "' '" + session.name + "' " + session.arguments;
      if (std::system(line.c_str()) != 0) return 1;
    }
    return 0;
  }
  std::thread driver([&] {
    for (const Session& session : sessions)
      if (session.name == std::string(argv[1]))
        for (const auto& step : session.steps) step();
  });
  const int exitCode = ZarvaneMain(argc - 1, argv + 1);
  driver.join();
  return exitCode;
}
