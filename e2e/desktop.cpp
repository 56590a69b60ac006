// Dragging with a real mouse, the clipboard shared with another program, and the desktop's trash.
#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QMimeData>
#include <fstream>

#include "commands/commands.h"
#include "driver.h"
#include "mail_program.h"

namespace {

const fs::path kFrom = Home() / "from", kTo = Home() / "to";

void Shell(const std::string& line) {
  if (std::system(line.c_str()) != 0) Fail(line);
}

void PutCursorOn(const std::string& name) {
  WaitFor("the cursor is on " + name, [=] { return Panel(kLeft).SetCursorToName(name); });
}

void DragTo(const std::string& name, Side side, const std::string& onto) {
  MouseTo([=] { return RowPoint(kLeft, name); });
  Tool("mousedown 1 sleep 0.2 mousemove_relative 40 0");
  WaitFor("the drag has begun", [] { return QApplication::overrideCursor() != nullptr; });
  MouseTo([=] { return RowPoint(side, onto); });
  WaitFor("the target is marked", [=] {
    return (Panel(side).List()[Panel(side).List().FindItemExact(onto)].Marks & mark::kDropTarget) != 0;
  });
}

void DragIntoAFolder() {
  WaitForWindow();
  WaitForFolder(kLeft, kFrom);
  WaitForFolder(kRight, kTo);
  DragTo("dragged.txt", kRight, "inner");
  Tool("keydown shift mouseup 1 keyup shift");
  WaitForQuestion("ove \"dragged.txt\"");
  Press("Return");
  WaitForFile(kTo / "inner/dragged.txt");
  WaitUntilGone(kFrom / "dragged.txt");
  WaitFor("the row has gone", [] { return Panel(kLeft).List().FindItemExact("dragged.txt") < 0; });
  WaitForList();
}

void TakeAnAttachment() {
  DropAttachment("../mail.txt", "attached", InWindow([] { return RowPoint(kRight, "both.txt"); }));
  WaitForQuestion("opy 1 file");
  Press("Return");
  WaitForFile(kTo / "mail.txt");
  if (Contents(kTo / "mail.txt") != "attached") Fail("the attachment is complete");
  WaitForList();
}

void CutElsewhere(const fs::path& path) {
  Shell("printf 'cut\\nfile://%s' '" + path.string() +
        "' | xclip -selection clipboard -t x-special/gnome-copied-files >/dev/null 2>&1");
  WaitFor("the clipboard has it", [=] {
    return QApplication::clipboard()->mimeData()->data("x-special/gnome-copied-files").endsWith(path.c_str());
  });
}

void PasteWhatWasCutElsewhere() {
  CutElsewhere(Home() / "link/from");  // into itself, by another path
  Press("ctrl+v");
  WaitForQuestion("own subdirectory");
  Press("Return");
  WaitForList();
  CutElsewhere(kTo / "both.txt");
  Press("ctrl+v");
  WaitForQuestion("Overwrite:");
  Press("alt+s");
  WaitForList();
  if (Contents(kTo / "both.txt") != "theirs") Fail("the skipped source stays");
  Press("ctrl+v");  // and so does the clipboard
  WaitForQuestion("Overwrite:");
  Press("Return");
  WaitUntilGone(kTo / "both.txt");
  WaitFor("the clipboard is empty",
          [] { return !QApplication::clipboard()->mimeData()->hasFormat("x-special/gnome-copied-files"); });
  WaitForList();
}

void CopyForOthers() {
  PutCursorOn("both.txt");
  Press("ctrl+c ctrl+v");
  WaitForFile(kFrom / "both(2).txt");
  Shell("xclip -o -selection clipboard -t text/uri-list | grep -q '^file://.*/from/both.txt'");
  Shell("xclip -o -selection clipboard | grep -q '^/.*/from/both.txt$'");
  WaitForList();
}

void RestoreWhatOthersDeleted() {
  Shell("gio trash " + (kTo / "inner/dragged.txt").string());
  fs::remove(kTo / "inner");
  PostToMainWindow({.id = UM_RUNCOMMAND, .a = cm_OpenRecycleBin});
  PutCursorOn("dragged.txt");
  Press("shift+F10");
  WaitFor("the menu", [] { return qobject_cast<QMenu*>(QApplication::activePopupWidget()) != nullptr; });
  Press("r");
  WaitForFile(kTo / "inner/dragged.txt");
  WaitUntilGone(Home() / ".local/share/Trash/info/dragged.txt.trashinfo");
  WaitFor("it has left the trash", [] { return Panel(kLeft).List().FindItemExact("dragged.txt") < 0; });
  WaitForList();
}

void Prepare() {
  fs::create_directories(kFrom);
  fs::create_directories(kTo / "inner");
  fs::create_directory_symlink(Home(), Home() / "link");
  std::ofstream(kFrom / "dragged.txt") << "dragged";
  std::ofstream(kFrom / "both.txt") << "ours";
  std::ofstream(kTo / "both.txt") << "theirs";
}

}  // namespace

int main(int argc, char** argv) {
  return RunSessions(argc, argv, Prepare,
                     {{"desktop",
                       kFrom.string() + " " + kTo.string(),
                       {DragIntoAFolder, TakeAnAttachment, PasteWhatWasCutElsewhere, CopyForOthers,
                        RestoreWhatOthersDeleted, Quit}}});
}
