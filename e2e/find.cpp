// Finding duplicates and deleting one from the panel, synchronising, and the preview of a printed list.

#include <QApplication>
#include <QComboBox>
#include <QPushButton>
#include <fstream>

#include "commands/commands.h"
#include "driver.h"
#include "foundation/ui/controls/controls.h"
#include "foundation/ui/dialog.h"
#include "panels/model/panel_state.h"

namespace {

const fs::path kLeftFolder = Home() / "left", kRightFolder = Home() / "right";

// In the window that has the keyboard, unless a dialog over it is about to take it.
template <class Control>
Control* Find(const char* name) {
  QWidget* window = QApplication::activeWindow();
  Control* control = window && !DialogIsOpenOver(window) ? window->findChild<Control*>(name) : nullptr;
  return control && control->window() == window ? control : nullptr;
}

void WaitForStatus(const char* name, const std::string& text) {
  WaitFor("the status says " + text,
          [&] { return Find<PaintPanel>(name) && Find<PaintPanel>(name)->Text() == text; });
}

void Synchronize() {
  WaitForWindow();
  WaitForFolder(kLeft, kLeftFolder);
  WaitForFolder(kRight, kRightFolder);
  PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_SynchronizeDirectories});
  WaitForStatus("StatusBar1", "Please press 'Compare' to start");
  Press("alt+s");
  WaitFor("subfolders are chosen", [] { return Find<QCheckBox>("SubdirBox")->isChecked(); });
  Press("Return");
  WaitForStatus("StatusBar1", "Files found: 4");
  Press("Return");
  WaitFor("the options are shown", [] { return Find<QCheckBox>("LeftCheck") != nullptr; });
  Press("Return");
  WaitForFile(kRightFolder / "sub/twin.txt");
  WaitForFile(kLeftFolder / "right.txt");
  WaitForStatus("StatusBar1", "Files found: 4");
  Press("Escape");
  WaitForList();
}

void Preview() {
  Press("End");
  WaitForCursor(kLeft, "right.txt");
  PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_PrintFileList});
  WaitFor("the list can be printed",
          [] { return Find<QComboBox>("PageBox") && Find<QPushButton>("Button2")->isEnabled(); });
  Press("Escape");
  WaitForList();
}

void FindTwinsAndDeleteOne() {
  Press("alt+F7");
  WaitFor("a name can be typed", [] { return Find<QComboBox>("id_SearchName") != nullptr; });
  Type("*.txt");
  Press("ctrl+Tab");
  WaitFor("the second page is shown", [] { return Find<QWidget>("id_DupeFinder")->isVisible(); });
  for (const char* box : {"id_DupeFinder", "id_SameNames", "id_SameContents"}) {
    MouseTo([box] { return Find<QWidget>(box)->mapToGlobal(QPoint(8, Find<QWidget>(box)->height() / 2)); });
    Tool("click 1");
  }
  Press("Return");
  WaitForStatus("id_StatusPanel", " [2 files and 0 directories found]");
  Press("alt+l");
  WaitFor("the panel shows the twins", [] {
    return Panel(kLeft).listKind == PanelListKind::Generated && Panel(kLeft).List().Count() == 2;
  });
  WaitForList();
  Press("Home shift+Delete");
  WaitForDialog(true);
  Press("Return");
  WaitUntilGone(kLeftFolder / "a.txt");
  WaitFor("it has left the list", [] { return Panel(kLeft).List().Count() == 1; });
  WaitForList();
}

void Prepare() {
  fs::create_directories(kLeftFolder / "sub");
  fs::create_directories(kRightFolder);
  std::ofstream(kLeftFolder / "a.txt") << "same";
  std::ofstream(kLeftFolder / "b.txt") << "else";
  std::ofstream(kLeftFolder / "sub/twin.txt") << "same";
  std::ofstream(kRightFolder / "right.txt") << "from the right";
}

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(
      argc, argv, Prepare,
      {{"find", "$HOME/left $HOME/right", {Synchronize, Preview, FindTwinsAndDeleteOne, Quit}}});
}
