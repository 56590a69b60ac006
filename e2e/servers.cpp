// A real FTP and a real HTTP server in the panels, and the queue.
#include <QApplication>
#include <QCheckBox>
#include <algorithm>
#include <fstream>

#include "commands/command_ids.h"
#include "driver.h"
#include "foundation/files/edited_copies.h"
#include "foundation/settings.h"
#include "foundation/ui/dialog.h"
#include "foundation/work/progress.h"
#include "mainwin/connection_log.h"
#include "platform/paths.h"
#include "remote/connections/slots.h"
#include "remote/test_support.h"

namespace {

using remote::TestServer;

const fs::path kServed = Home() / "served", kLocal = Home() / "local";
const std::string kBig = std::string(60000, 'a') + std::string(60000, 'b');
std::optional<TestServer> ftp, http;

void WaitForPath(Side side, const std::string& path) {
  WaitFor("the panel shows " + path, [=] { return Panel(side).location.path == path; });
}

void WaitForContents(const fs::path& file, const std::string& contents) {
  WaitFor(file.string() + " is complete",
          [=] { return Contents(file) == contents && RunningOperations().empty(); });
  WaitForList();
}

void GoTo(Side side, const std::string& name) {
  WaitFor("the panel lists " + name, [=] { return Panel(side).SetCursorToName(NameFromHost(name)); });
}

void Answer(const std::string& question, const std::string& keys, const std::string& typed = {}) {
  WaitForQuestion(question);
  if (!typed.empty()) Type(typed);
  Press(keys);
}

void StoreSessionAndConnect() {
  ftp.emplace(TestServer::Kind::Ftp, ProgramPath(kServed.string()));
  http.emplace(TestServer::Kind::Http, ProgramPath(kServed.string()));
  WaitForWindow();
  WaitForFolder(kLeft, kLocal);
  Press("ctrl+f");
  WaitForDialog(true);
  Press("alt+n");
  Answer("Storing the password", "alt+h", "mine");
  Type(ftp->Host());
  Press("alt+u");
  Type(TestServer::kUser);
  Press("Return");
  WaitFor("the list is back", [] {
    const QWidget* top = TopmostDialog(MainWindow());
    return top->objectName() == "CONNECT" && top->isActiveWindow();
  });
  Press("Return");
  Answer("Password for " + ftp->Host(), "Return", TestServer::kPassword);
  WaitForPath(kLeft, "0:/");
  WaitForList();
  GoTo(kLeft, "pub");
  Press("Return");
  WaitForPath(kLeft, "0:/pub");
  WaitForList();
  Press("alt+F7");
  Answer("not supported", "Return");
  WaitForList();
  Type("cd /missing");
  Press("Return");
  Answer("Target directory not found! /missing", "Return");
  WaitForList();
}

void DownloadAndResume() {
  GoTo(kLeft, "10:30.log");
  Press("F5");
  Answer("Download to:", "Return");
  WaitForContents(kLocal / "10:30.log", "log");
  GoTo(kLeft, "big");
  Press("F5");
  Answer("Download to:", "Return");
  Answer("already exists", "alt+d");
  WaitForContents(kLocal / "big", kBig);
}

void OnlyNoDeletesAnEditedCopy() {
  GoTo(kLeft, "notes");
  Press("F4");
  WaitFor("the editor runs", EditedCopiesInUse);
  std::ofstream(Home() / "save") << "now";
  Answer("upload it back", "Escape");
  Answer("Do you want to keep the changed file", "Escape");
  WaitForList();
  if (Contents(Home() / ".cache/zarvane/temp/_zv1/notes") != "edited") Fail("the copy stays");
  fs::remove(Home() / "save");
}

void EditAndSaveBack() {
  GoTo(kLeft, "notes");
  Press("F3");
  WaitFor("the viewer shows it", [] {
    const QWidget* active = QApplication::activeWindow();
    return active && active->windowTitle().contains("notes") && RunningOperations().empty();
  });
  Press("Escape");
  WaitForList();
  Press("F4");
  WaitFor("the editor runs", EditedCopiesInUse);
  std::ofstream(Home() / "save") << "now";
  Answer("upload it back", "alt+y");
  WaitForContents(kServed / "pub/notes", "edited");
}

void UploadRenameChangeAndDelete() {
  Type("put up");
  Press("Return");
  WaitForContents(kServed / "pub/up", "up");
  GoTo(kLeft, "up");
  Press("F6 ctrl+a");
  Type("renamed");
  Press("Return");
  WaitForCursor(kLeft, "renamed");
  PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_ChangeAttributes});
  Answer("gray = unchanged", "Return", "640");
  WaitFor("the new mode is shown", [] { return Panel(kLeft).CursorItem()->UnixMode == 0640; });
  WaitForList();
  Press("F8");
  Answer("really want to delete", "Return");
  WaitUntilGone(kServed / "pub/renamed");
  WaitFor("the panel has lost it", [] { return Panel(kLeft).List().FindItemExact("renamed") < 0; });
  WaitForList();
}

void DownloadInBackground() {
  GoTo(kLeft, "notes");
  Press("F5");
  Answer("Download to:", "alt+d");
  WaitFor("the box is checked", [] {
    return std::ranges::any_of(TopmostDialog(MainWindow())->findChildren<QCheckBox*>(),
                               &QCheckBox::isChecked);
  });
  Press("Return");
  WaitFor("the queue has done it", [] { return TheConnectionLog().Lines().back().starts_with("BG:"); });
  WaitForContents(kLocal / "notes", "edited");
  Press("Tab");
}

void DownloadUrl() {
  Press("ctrl+n");
  WaitForDialog(true);
  Type("http://" + http->Host() + "/moved/top");
  Press("Return");
  Answer("Local filename:", "Return");
  WaitForContents(kLocal / "top", "top");
}

void CopyBetweenConnections() {
  Type("0:/");
  Press("Return");
  WaitForPath(kRight, "1:/");  // a second one, without asking for the password again
  WaitForList();
  GoTo(kRight, "top");
  Press("F5");
  Answer("Copy to dir", "Return");
  WaitForContents(kServed / "pub/top", "top");
  Press("ctrl+u");
  WaitForPath(kLeft, "1:/");
  WaitForPath(kRight, "0:/pub");
  if (remote::OpenConnections().size() != 2) Fail("exchanging opens no connection");
}

void DisconnectAndLoseTheServer() {
  Press("ctrl+shift+f");
  WaitForFolder(kRight, kLocal);
  Type("1:/");
  Press("Return");
  WaitForPath(kRight, "0:/");
  WaitForList();
  Press("Tab");
  GoTo(kLeft, "top");
  fs::remove(Home() / "save");
  Press("F4");
  WaitFor("the editor runs", EditedCopiesInUse);
  ftp.reset();
  http.reset();
  Press("Tab");
  GoTo(kRight, "top");
  Press("F8");
  Answer("really want to delete", "Return");
  Answer("Connection lost", "alt+n");  // the only box
  WaitForFolder(kRight, kLocal);
  WaitForList();
  Press("Tab");
  std::ofstream(Home() / "save") << "now";
  Answer("upload it back", "alt+y");
  Answer("Connection lost", "alt+n");
  Answer("keep the changed file", "alt+y");
  WaitForFolder(kLeft, kLocal);  // it asks no more
  WaitFor("the connection bar goes", [] { return !Window().findChild<QWidget*>("ConnectionBar"); });
}

void QueueLocalCopy() {
  WaitForList();
  GoTo(kLeft, "notes");
  Press("F5");
  Answer("Copy \"notes\"", "F2", "copied");
  WaitForContents(kLocal / "copied", "edited");
}

void Prepare() {
  fs::create_directories(kServed / "pub");
  fs::create_directories(kLocal);
  std::ofstream(kServed / "top") << "top";
  std::ofstream(kServed / "pub/10:30.log") << "log";
  std::ofstream(kServed / "pub/notes") << "notes";
  std::ofstream(kServed / "pub/big") << kBig;
  std::ofstream(kLocal / "big") << kBig.substr(0, 70000);
  std::ofstream(kLocal / "up") << "up";
  const fs::path editor = Home() / "editor";
  std::ofstream(editor)
      << "#!/bin/sh\nuntil [ -e ~/save ] || [ ! -d ~ ]; do sleep 0.05; done\nprintf edited > \"$1\"\n";
  fs::permissions(editor, fs::perms::owner_all);
  if (MainSettings().Set("Configuration", "Editor", editor.string())) Fail("the editor is set");
  // With two clients in active mode this server stops listening to one of them.
  if (FtpSettings().Set("default", "pasvmode", "1")) Fail("passive mode is set");
}

}  // namespace

int main(int argc, char** argv) {
  const std::string local = "'" + kLocal.string() + "'";
  return RunSessions(argc, argv, Prepare,
                     {{"servers",
                       local + " " + local,
                       {StoreSessionAndConnect, DownloadAndResume, OnlyNoDeletesAnEditedCopy, EditAndSaveBack,
                        UploadRenameChangeAndDelete, DownloadInBackground, DownloadUrl,
                        CopyBetweenConnections, DisconnectAndLoseTheServer, QueueLocalCopy, Quit}}});
}
