// The system ends the program while it asks about an edited file: the next start tells where the changes are.
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <fstream>

#include "driver.h"
#include "foundation/settings.h"
#include "panels/model/panel_state.h"

namespace {

const fs::path kFrom = Home() / "from";

void EditInAnArchive() {
  WaitForWindow();
  WaitForFolder(kLeft, kFrom);
  Press("End");
  WaitForCursor(kLeft, "a.zip");
  Press("Return");
  WaitFor("inside the archive", [] { return Panel(kLeft).List().FindItemExact("note") >= 0; });
  WaitForList();
  Press("End F4");
  WaitForQuestion("Do you really want to unpack");
  Press("Return");
  WaitForQuestion("Do you want to repack it");
}

void Terminate() {
  kill(getpid(), SIGTERM);
}

void HearOfTheCopy() {
  WaitForWindow();
  WaitForQuestion("Your changes were not written back");
  if (Contents(Home() / ".cache/zarvane/temp/_zv1/note") != "old\nnew\n") Fail("the changes are kept");
  Press("Return");
  WaitFor("it is told only once", [] { return MainSettings().Section("LeftCopies").empty(); });
  WaitForList();
}

void Prepare() {
  for (const fs::path& folder : {kFrom, Home() / ".config/zarvane"}) fs::create_directories(folder);
  std::ofstream(Home() / "note") << "old\n";
  std::ofstream(Home() / "edit") << "#!/bin/sh\necho new >> \"$1\"\n";
  std::ofstream(Home() / ".config/zarvane/QUIVAN.INI")
      << "[Configuration]\nFirstTimeZIP=0\nEditor=" << (Home() / "edit").string() << "\n";
  if (std::system("cd && chmod +x edit && zip -q from/a.zip note") != 0) Fail("zip");
}

const std::vector<Session> kSessions = {
    {"ended while it asks", "$HOME/from $HOME", {EditInAnArchive, Terminate}},
    {"the next start", "$HOME/from $HOME", {HearOfTheCopy, Quit}},
};

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(argc, argv, Prepare, kSessions);
}
