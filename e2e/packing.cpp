// Packing, and changing archives from the panels, also through the sample plug-in.
#include <QApplication>
#include <cstdlib>
#include <fstream>

#include "archives/packers/plugin_registry.h"
#include "driver.h"
#include "foundation/settings.h"
#include "foundation/text/program_variables.h"
#include "foundation/ui/dialog.h"

namespace {

const fs::path kFrom = Home() / "from", kTo = Home() / "to";

void WaitForNames(Side side, const std::string& names) {
  WaitFor("the panel shows " + names, [&] {
    std::string shown;
    for (int row = 1; row < Panel(side).List().Count(); ++row) shown += Panel(side).List()[row].Name + " ";
    return shown == names + " ";
  });
  WaitForList();
}

void Begin() {
  WaitForWindow();
  WaitForFolder(kLeft, kFrom);
  WaitForFolder(kRight, kTo);
  WaitFor("the settings are written", [] {
    archives::UnloadPackerPlugins();
    return MainSettings().Set("PackerPlugins", "smp", GetProgramDir() + "packer_sample.so") == 0 &&
           MainSettings().Set("Configuration", "FirstTimeZIP", "0") == 0 &&
           MainSettings().Set("Configuration", "FirstTimeUnpack", "0") == 0;
  });
}

void ReturnOpensTheNextDialog() {
  WId before = 0;
  const auto isNext = [&] {
    const QWidget* now = QApplication::activeWindow();
    return now && now != MainWindow() && now->winId() != before;
  };
  WaitFor("a dialog is open", [&] { return isNext() && (before = QApplication::activeWindow()->winId()); });
  Press("Return");
  WaitFor("the next dialog is open", isNext);
}

void AnEmptyPasswordIsAskedForAgain() {
  Press("Down alt+F5");
  WaitForQuestion("Pack 1 file(s) to the archive");
  Press("alt+y");
  ReturnOpensTheNextDialog();
  ReturnOpensTheNextDialog();
  Type("secret");
  ReturnOpensTheNextDialog();
  Type("secret");
  Press("Return");
  WaitForNames(kRight, "a.zip");
  if (std::system(("unzip -tqq -P wrong '" + (kTo / "a.zip").string() + "' 2>/dev/null").c_str()) == 0)
    Fail("it is encrypted");
  fs::remove(kTo / "a.zip");
}

void PackAndEnter() {
  Press("Home Down alt+F5");
  WaitForQuestion("Pack 1 file(s) to the archive");
  Press("Return");
  WaitForNames(kRight, "a.zip");
  Press("Tab End Return");
  WaitForNames(kRight, "a.txt");
}

void TypedDelMeansFilesBesideTheArchiveAndAsks() {
  Type("del a.zip");
  Press("Return");
  WaitForQuestion("delete the selected file c:");
  Press("Escape");
  WaitForList();
  if (!fs::exists(kTo / "a.zip")) Fail("nothing is deleted without an answer");
}

void ChangeTheArchive() {
  Press("Tab End F6");
  WaitForQuestion("Move (Pack & DELETE) 1 file(s)");
  Press("Return");
  WaitUntilGone(kFrom / "b.txt");
  WaitForNames(kRight, "a.txt b.txt");
  Press("Tab F7");
  WaitForQuestion("New directory");
  Type("made");
  Press("Return");
  WaitForNames(kRight, "made a.txt b.txt");
  WaitForCursor(kRight, "made");
  Press("F8");
  WaitForQuestion("remove the selected file made");
  Press("Return");
  WaitForNames(kRight, "a.txt b.txt");
  Press("End shift+F6 ctrl+a");
  Type("c.txt");
  Press("Return");
  WaitForNames(kRight, "a.txt c.txt");
}

void RepackThroughThePlugin() {
  Press("ctrl+a alt+F5");
  WaitForQuestion("Pack 2 file(s) to the archive");
  Type("smp:new.smp");
  Press("Return");
  WaitForFile(kTo / "new.smp");
  WaitForSelected(kRight, {});
  WaitForList();
  Press("BackSpace");
  WaitForNames(kRight, "a.zip new.smp");
  Press("End Return");
  WaitForNames(kRight, "a.txt c.txt");
  fs::remove(kFrom / "a.txt");
  Press("alt+F9");
  WaitForQuestion("Unpack specific files");
  Press("Return");
  WaitForNames(kLeft, "a.txt c.txt");
  if (Contents(kFrom / "c.txt") != "second") Fail("the contents came through");
}

void SwapTheTargetDuringTheDialog() {
  Press("alt+F9");
  WaitForQuestion("Unpack specific files");
  fs::rename(kFrom, Home() / "aside");
  fs::create_directory(kFrom);
  Press("Return");
  WaitForQuestion("is another one now");
  Press("Return");
  WaitFor("the panel shows the other folder", [] { return Panel(kLeft).List().Count() == 1; });
  WaitForList();
  if (!fs::is_empty(kFrom)) Fail("nothing is unpacked into a swapped folder");
}

void MakeFolders() {
  for (const fs::path& folder : {kFrom, kTo}) fs::create_directories(folder);
  std::ofstream(kFrom / "a.txt") << "first";
  std::ofstream(kFrom / "b.txt") << "second";
}

const std::vector<Session> kSessions = {
    {"packing",
     "$HOME/from $HOME/to",
     {Begin, AnEmptyPasswordIsAskedForAgain, PackAndEnter, TypedDelMeansFilesBesideTheArchiveAndAsks,
      ChangeTheArchive, RepackThroughThePlugin, SwapTheTargetDuringTheDialog, Quit}},
};

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(argc, argv, MakeFolders, kSessions);
}
