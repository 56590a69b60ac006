// The program as client and as server of the cable link; this test holds the other end of the port pair.
#include <QApplication>
#include <cstdio>
#include <fstream>
#include <thread>

#include "driver.h"
#include "platform/paths.h"
#include "remote/cable/client.h"
#include "remote/cable/server.h"
#include "remote/connections/slots.h"

namespace {

using namespace remote;

const fs::path kFar = Home() / "far", kNear = Home() / "near";

struct Peer {
  Progress progress;
  JobEvents events{progress, NobodyToAsk()};
};

void Answer(const std::string& question, const std::string& keys) {
  WaitForQuestion(question);
  Press(keys);
}

void StartAs(const std::string& key) {
  WaitForList();
  Press("alt+c");
  WaitFor("the menu is open", [] { return QApplication::activePopupWidget() != nullptr; });
  Press("p");
  Answer("client or the server?", key);
}

void WaitForServerFolder(const std::string& folder) {
  WaitFor("the panel shows " + folder,
          [=] { return DisplayName(Panel(kLeft).location.path) == "0:" + folder; });
  WaitForList();
}

void WaitForContents(const fs::path& file, const std::string& contents) {
  WaitFor(file.string() + " is complete",
          [=] { return Contents(file) == contents && RunningOperations().empty(); });
  WaitForList();
}

void Enter(const std::string& line) {
  Type(line);
  Press("Return");
}

void BeClient() {
  Peer peer;
  const std::jthread server([&] { cable::RunServer(*OpenPortPair().port, peer.events.Job(true)); });
  WaitForWindow();
  StartAs("Return");
  WaitForServerFolder("/");
  Enter("cd port://LPT1/C:" + kFar.string());
  WaitForServerFolder("/C:" + kFar.string());
  WaitFor("the panel lists the tree", [] { return Panel(kLeft).SetCursorToName("tree"); });
  Press("F5");
  Answer("Download to:", "Return");
  WaitForContents(kNear / "tree/sub/10:30.log", "log");
  Press("Tab");
  WaitFor("the other panel lists its file", [] { return Panel(kRight).SetCursorToName("up"); });
  Press("F5");
  Answer("Upload as:", "Return");
  WaitForContents(kFar / "up", "up");
  Press("Tab");
  Enter("quit");
  WaitFor("the link is closed", [] { return OpenConnections().empty(); });
  peer.progress.Cancel();
}

void BeServer() {
  StartAs("alt+s");
  WaitForDialog(true);
  Peer peer;
  cable::TLptTrans client({.hostname = "LPT1"});
  const TransportUse use(client, peer.events.Job(true));
  if (client.Connect() != ConnectResult::Connected ||
      !client.MakeDirectory("/C:" + (kNear / "made").string()))
    Fail("the program serves");
  Press("Escape");
  WaitForDialog(false);
  WaitFor("the panel shows what the client made", [] { return Panel(kRight).SetCursorToName("made"); });
  WaitForList();
}

void Prepare() {
  fs::create_directories(kFar / "tree/sub");
  fs::create_directories(kNear);
  std::ofstream(kFar / "tree/sub/10:30.log") << "log";
  std::ofstream(kNear / "up") << "up";
}

}  // namespace

int main(int argc, char** argv) {
  if (!ListLptPorts().isPair) return std::puts("Skipped: LPT1 is a real port here.") < 0;
  const std::string near = "'" + kNear.string() + "'";
  return RunSessions(argc, argv, Prepare, {{"cable", near + " " + near, {BeClient, BeServer, Quit}}});
}
