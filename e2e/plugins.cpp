// The sample file-system plug-in: added in the options, then listed, viewed, copied from and to, renamed and
// deleted in, and disconnected.
#include <QApplication>
#include <QClipboard>
#include <fstream>

#include "commands/command_ids.h"
#include "driver.h"
#include "foundation/text/program_variables.h"
#include "foundation/ui/qt_text.h"
#include "mainwin/open_connections.h"
#include "platform/paths.h"

namespace {

const fs::path kLocal = Home() / "local", kRemote = Home() / "fs_sample";

void WaitForNames(Side side, const std::string& names) {
  WaitFor("the panel shows " + names, [&] {
    std::string shown;
    for (const FileItemPtr& item : Panel(side).List()) shown += item->Name + " ";
    return shown == names + " ";
  });
  WaitForList();
}

void WaitForActive(const char* className) {
  WaitFor(className, [=] {
    return QApplication::activeWindow() && QApplication::activeWindow()->objectName() == className;
  });
}

void AddThePlugin() {
  WaitForWindow();
  WaitForFolder(kLeft, kLocal);
  PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_ConfigOperation});
  WaitForDialog(true);
  Press("alt+g");
  WaitForQuestion("Installed file system plugins");
  Press("alt+a");
  WaitForQuestion("Files of");
  // While it is typed, proposals for what else lies in the folder would take keys.
  InWindow([] {
    QApplication::clipboard()->setText(ToQt(HostPath(GetProgramDir() + "fs_sample.qfx")));
    return true;
  });
  Press("ctrl+v Return");
  WaitForActive("TFsPluginConfigForm");
  Press("Return");
  WaitForQuestion("Preferred t");
  Press("Escape");
  WaitForDialog(false);
  WaitForList();
}

void EnterAndView() {
  Press("Tab");
  Type("\\\\");
  Press("Return");
  WaitForNames(kRight, "Sample");
  Press("Return");
  WaitForNames(kRight, ".. tree far.txt");
  WaitFor("the plug-in is connected", AnyConnectionOpen);
  Press("End F3");
  WaitFor("the viewer shows it", [] {
    return QApplication::activeWindow() && QApplication::activeWindow()->windowTitle().contains("far.txt");
  });
  Press("Escape");
  WaitForList();
}

void CopyBothWays() {
  Press("Up F5");
  WaitForQuestion("Download to:");
  Press("Return");
  WaitForNames(kLeft, ".. tree near.txt");
  if (Contents(kLocal / "tree/sub/deep.txt") != "deep") Fail("the tree came down");
  Press("Tab End F6");
  WaitForQuestion("Upload as:");
  Press("Return");
  WaitForNames(kRight, ".. tree far.txt near.txt");
  WaitForNames(kLeft, ".. tree");
}

void ChangeEntries() {
  Press("Tab End shift+F6 ctrl+a");
  Type("other.txt");
  Press("Return");
  WaitForNames(kRight, ".. tree far.txt other.txt");
  if (Contents(kRemote / "other.txt") != "near") Fail("the file went up");
  Press("Home Down F8");
  WaitForQuestion("delete the selected directory tree");
  Press("Return");
  WaitForNames(kRight, ".. far.txt other.txt");
  Press("F7");
  WaitForQuestion("New directory");
  Type("made");
  Press("Return");
  WaitForCursor(kRight, "made");
  WaitForList();
  Type("cd made");
  Press("Return");
  const auto entered = [] { return Panel(kRight).location.path == R"(\\\Sample\made\)"; };
  WaitFor("the panel has entered it", entered);
  WaitForList();
  Type("cd ~/local");
  Press("Return");
  WaitForFolder(kRight, kLocal);
  Type(R"(cd \\\Sample\made)");
  Press("Return");
  WaitFor("the panel is back", entered);
  WaitForList();
}

// In a local folder in its place F8 would hit other files than the user thinks.
void RereadInVain() {
  const fs::path away = Home() / "away";
  fs::rename(kRemote, away);
  Press("F2");
  WaitForQuestion("Cannot read");
  Press("Return");
  WaitForList();
  if (Panel(kRight).location.path != R"(\\\Sample\made\)") Fail("the panel stays in the plug-in");
  fs::rename(away, kRemote);
}

void Leave() {
  Press("BackSpace");
  WaitForCursor(kRight, "made");
  Press("BackSpace");
  WaitForCursor(kRight, "Sample");
  Press("ctrl+shift+f");
  WaitFor("the plug-in is disconnected", [] { return !AnyConnectionOpen(); });
}

void MakeFolders() {
  for (const fs::path& folder : {kLocal, kRemote / "tree/sub"}) fs::create_directories(folder);
  std::ofstream(kLocal / "near.txt") << "near";
  std::ofstream(kRemote / "far.txt") << "far";
  std::ofstream(kRemote / "tree/sub/deep.txt") << "deep";
}

const std::vector<Session> kSessions = {
    {"plugins",
     "$HOME/local $HOME",
     {AddThePlugin, EnterAndView, CopyBothWays, ChangeEntries, RereadInVain, Leave, Quit}},
};

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(argc, argv, MakeFolders, kSessions);
}
