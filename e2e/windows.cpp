// The windows that commands open are without flaws on all their pages, have a help topic and close with Esc.
#include <QApplication>
#include <QMenuBar>
#include <QStackedWidget>
#include <fstream>

#include "commands/commands.h"
#include "driver.h"
#include "foundation/ui/dialog.h"

namespace {

constexpr int kCommands[] = {cm_Copy,
                             cm_CopyInPanel,
                             cm_PackFiles,
                             cm_ChangeAttributes,
                             cm_FileComment,
                             cm_AssociateWith,
                             cm_Properties,
                             cm_ExpandSelection,
                             cm_FindFiles,
                             cm_MultiRename,
                             cm_PrintFileList,
                             cm_SplitFile,
                             cm_CombineFiles,
                             cm_Encode,
                             cm_Decode,
                             cm_CreateChecksums,
                             cm_SystemInformation,
                             cm_Connect,
                             cm_NewConnection,
                             cm_ParallelPort,
                             cm_ConfigLayout,
                             cm_ButtonBarEditor,
                             cm_ChangeStartMenu,
                             cm_SynchronizeDirectories,
                             cm_View};

int askedTopic = 0;

void Prepare() {
  for (const char* folder : {"left", "right"}) {
    fs::create_directory(Home() / folder);
    std::ofstream(Home() / folder / "a.txt") << folder;
  }
}

const QStackedWidget* Pages() {
  const QWidget* window = QApplication::activeWindow();
  return window ? window->findChild<QStackedWidget*>() : nullptr;
}

void TurnPages() {
  const int count = InWindow([] { return Pages() ? Pages()->count() : 0; });
  for (int page = 1; page < count; ++page) {
    Press("ctrl+Tab");
    WaitFor("page " + std::to_string(page), [=] { return Pages() && Pages()->currentIndex() == page; });
  }
}

void WaitForMirroredMenu() {
  WaitForWindow();
  WaitFor("a menu from right to left", [] { return Window().menuBar()->isRightToLeft(); });
}

void OpenEveryWindow() {
  WaitForWindow();
  WaitForFolder(kLeft, Home() / "left");
  Press("End");
  WaitForCursor(kLeft, "a.txt");
  for (const int command : kCommands) {
    InWindow([] {
      askedTopic = 0;
      SetHelpHook([](int topic, QWidget*) { askedTopic = topic; });
      return true;
    });
    PostToMainWindow({.id = UM_RUNCOMMAND, .a = command});
    WaitForDialog(true);
    TurnPages();
    Press("F1");
    WaitFor("F1 asks for a topic of command " + std::to_string(command), [] { return askedTopic != 0; });
    Press("Escape");
    WaitForDialog(false);
  }
}

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(argc, argv, Prepare,
                     {{"every window", "\"$HOME/left\" \"$HOME/right\"", {OpenEveryWindow, Quit}},
                      {"every window, mirrored",
                       "-reverse \"$HOME/left\" \"$HOME/right\"",
                       {WaitForMirroredMenu, OpenEveryWindow, Quit}}});
}
