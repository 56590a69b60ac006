// Entering archives, also one inside another, taking files out, and editing a packed file.
#include <cstdlib>
#include <fstream>

#include "driver.h"
#include "panels/model/panel_state.h"

namespace {

const fs::path kFrom = Home() / "from", kTo = Home() / "to";

void Enter(const std::string& name, const std::string& firstInside) {
  WaitForCursor(kLeft, name);
  Press("Return");
  WaitFor("inside " + name, [=] { return Panel(kLeft).List().FindItemExact(firstInside) >= 0; });
  WaitForList();
}

void EnterAndUnpack() {
  WaitForWindow();
  WaitForFolder(kLeft, kFrom);
  WaitForFolder(kRight, kTo);
  Press("End");
  Enter("a.tar.gz", "a.tar");
  Press("End");
  Enter("a.tar", "docs");
  Press("End");
  Enter("docs", "docs\\note");
  Press("End F5");
  WaitForQuestion("Packer");  // the page of the configuration, at the first use only
  Press("Return");
  WaitForQuestion("Unpack selected 1 file(s) to");
  Press("Return");
  WaitForFile(kTo / "note");
  WaitFor("the other panel shows it", [] { return Panel(kRight).List().Count() == 2; });
  WaitForList();
}

void OpenPackedFile() {
  WaitForCursor(kLeft, "docs\\note");
  Press("Return");
  WaitForQuestion("Compression ratio:");
  Press("alt+u");
  WaitForFile(Home() / "edited");
  WaitForQuestion("Do you want to repack it");
  Press("alt+n");
  WaitForList();
}

void Leave() {
  for (const char* left : {"docs", "a.tar", "a.tar.gz"}) {
    Press("BackSpace");
    WaitForCursor(kLeft, left);
    WaitForList();
  }
  WaitForFolder(kLeft, kFrom);
}

void MakeArchive() {
  for (const fs::path& folder : {kFrom, kTo, Home() / "docs"}) fs::create_directories(folder);
  std::ofstream(Home() / "docs/note") << "#!/bin/sh\necho changed >> \"$0\"; touch \"$HOME/edited\"; exit\n";
  if (std::system("cd && chmod +x docs/* && tar -czf from/a.tar.gz docs") != 0) Fail("tar");
}

const std::vector<Session> kSessions = {
    {"archives", "$HOME/from $HOME/to", {EnterAndUnpack, OpenPackedFile, Leave, Quit}},
};

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(argc, argv, MakeArchive, kSessions);
}
