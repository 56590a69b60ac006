// Copying, moving, making and deleting, with names as people write them.
#include <fstream>

#include "driver.h"

namespace {

const fs::path kFrom = Home() / "from", kTo = Home() / "to";
// As people and foreign systems write them; the last one is no UTF-8.
const std::vector<std::string> kHardNames = {"two words.txt", "say \"no\".txt", "Größe.txt",
                                             "bro\xFFken.txt"};

void CopyFiles() {
  WaitForWindow();
  WaitForFolder(kLeft, kFrom);
  WaitForFolder(kRight, kTo);
  Press("ctrl+a F5");
  WaitForQuestion("Copy 4 file(s) to");
  Press("Return");
  for (const std::string& name : kHardNames) WaitForFile(kTo / name);
  WaitFor("the other panel shows them", [] { return Panel(kRight).List().Count() == 5; });
  WaitForSelected(kLeft, {});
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
  WaitFor("the panel is empty", [] { return Panel(kLeft).List().Count() == 1; });
  WaitForList();
}

void MakeFolderAndRenameIt() {
  Press("F7");
  WaitForQuestion("New directory");
  Type("9:30 \"new\"");
  Press("Return");
  WaitForFile(kFrom / "9:30 \"new\"");
  WaitFor("the cursor stands on it", [] { return Panel(kLeft).rows.Cursor() == 1; });
  WaitForList();
  Press("shift+F6 ctrl+a");
  Type("renamed");
  Press("Return");
  WaitForCursor(kLeft, "renamed");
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
  WaitFor("the right panel is empty", [] { return Panel(kRight).List().Count() == 1; });
  WaitForList();
}

void MakeFolders() {
  for (const fs::path& folder : {kFrom, kTo}) fs::create_directories(folder);
  for (const std::string& name : kHardNames) std::ofstream(kFrom / name) << "first";
}

const std::vector<Session> kSessions = {
    {"files",
     "$HOME/from $HOME/to",
     {CopyFiles, AnswerWhetherToOverwrite, MoveByMask, MakeFolderAndRenameIt, DeleteFiles, Quit}},
};

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(argc, argv, MakeFolders, kSessions);
}
