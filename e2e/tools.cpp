// Comparing two files, renaming many and taking it back, checksums, splitting and joining.

#include <QApplication>
#include <QLabel>
#include <fstream>

#include "commands/commands.h"
#include "driver.h"
#include "panels/model/panel_state.h"

namespace {

const fs::path kLeftFolder = Home() / "left", kRightFolder = Home() / "right";

void WaitForDifferences(const std::string& count) {
  WaitFor(count + " differences are counted", [&] {
    const QWidget* window = QApplication::activeWindow();
    const auto* status = window ? window->findChild<QLabel*>("Panel2") : nullptr;
    return status && status->text().toStdString() ==
                         count + " differences found, ignoring case, indentation and repeated blanks";
  });
}

void Compare() {
  WaitForWindow();
  WaitForFolder(kLeft, kLeftFolder);
  WaitForFolder(kRight, kRightFolder);
  Press("Down");
  WaitForCursor(kLeft, "a.txt");
  PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_CompareContents});
  WaitForDifferences("1");
  Press("Escape");
  WaitForList();
}

void RenameAndUndo() {
  Press("ctrl+a ctrl+m");
  WaitForQuestion("to start renaming");
  Type("_[C]");
  Press("Return");
  WaitForFile(kLeftFolder / "b_2.txt");
  const auto isOffered = [](const char* button) {
    const QWidget* window = QApplication::activeWindow();
    const auto* widget = window ? window->findChild<QWidget*>(button) : nullptr;
    return widget && widget->isEnabled();
  };
  WaitFor("Undo is offered", [&] { return isOffered("UndoBtn"); });
  Press("alt+u");
  WaitForQuestion("a.txt -> a_1.txt");
  Press("Return");
  WaitForFile(kLeftFolder / "a.txt");
  WaitForQuestion("2 renamed back");
  WaitFor("another pattern can be tried", [&] { return isOffered("StartBtn"); });
  Press("Escape");
  WaitForList();
}

void Checksums() {
  Press("ctrl+a");
  WaitForSelected(kLeft, {"a.txt", "b.txt"});
  PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_CreateChecksums});
  WaitForQuestion("Save CRC");
  Press("Return");
  WaitFor("the panel shows the list", [] { return Panel(kLeft).List().Count() == 4; });
  WaitForList();
  std::ofstream(kLeftFolder / "b.txt") << "changed";
  PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_UnselectAll});
  Press("End");
  WaitForCursor(kLeft, "left.sfv");
  WaitForSelected(kLeft, {});
  PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_VerifyChecksums});
  WaitForSelected(kLeft, {"b.txt"});
  WaitForDialog(true);
  Press("Escape");
  WaitForList();
}

void SplitAndCombine() {
  Press("Home Down");
  WaitForCursor(kLeft, "a.txt");
  PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_SplitFile});
  WaitForQuestion("Split the file a.txt");
  Press("Tab");
  Type("2 GB");
  Press("Return");
  WaitForQuestion("is no size");
  Press("Return");
  WaitForQuestion("Split the file a.txt");
  Press("ctrl+a");
  Type("10");
  Press("Return");
  WaitForQuestion("succeeded");
  Press("Return");
  WaitFor("the other panel shows the parts", [] { return Panel(kRight).List().Count() == 5; });
  WaitForList();
  Press("Tab Home Down");
  WaitForCursor(kRight, "a.001");
  const std::string whole = Contents(kLeftFolder / "a.txt");
  fs::remove(kLeftFolder / "a.txt");
  PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_CombineFiles});
  WaitForQuestion("Combine a.001");
  Press("Return");
  WaitForQuestion("CRC checksum OK");
  Press("Return");
  if (Contents(kLeftFolder / "a.txt") != whole) Fail("the joined file");
  WaitForList();
}

void MakeFolders() {
  for (const fs::path& folder : {kLeftFolder, kRightFolder}) fs::create_directories(folder);
  std::ofstream(kLeftFolder / "a.txt") << "one\ntwo\nthree\n";
  std::ofstream(kLeftFolder / "b.txt") << "other";
  std::ofstream(kRightFolder / "a.txt") << "one\n2\nthree\n";
}

const std::vector<Session> kSessions = {
    {"tools", "$HOME/left $HOME/right", {Compare, RenameAndUndo, Checksums, SplitAndCombine, Quit}},
};

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(argc, argv, MakeFolders, kSessions);
}
