// Copies of files that lie in archives or on connections, opened in other programs. Whoever makes such a copy
// says how it is written back; when the copy has changed and its program is done, the user is asked.
#pragma once

#include <functional>
#include <string>

#include "foundation/operation_host.h"
#include "platform/errors.h"
#include "platform/programs.h"

struct EditedCopy {
  std::string path;  // in a folder of its own, made by NewCopyFolder
  Process program;   // the one that shows it, if it is known
  // Instead of a program: a panel or window that shows the copy. Asked from the window's thread.
  std::function<bool()> inUse = {};
  std::string question = {};  // "The file a.txt has changed. Do you want to repack it into ...?"
  // True when the copy may be deleted. Without it changes are kept where they are.
  std::function<bool(const std::string& path)> writeBack = {};
  bool keepWhenRefused = false;     // "No" leaves the changed copy in its folder, else it is deleted
  std::function<void()> done = {};  // after everything, with the copy gone or kept
};

// A fresh private folder, so that files of the same name never meet; "" when it cannot be made.
std::string NewCopyFolder();

void WatchEditedCopy(EditedCopy copy);
// Looks after them, once a second or so; asks at most one question. False: nothing is left to watch.
bool CheckEditedCopies(OperationHost& host);
int EditedCopiesInUse();  // that a program may still write to
// At the end of the program, when everything has been asked: deletes the copies that have not changed.
void EndEditedCopies();
// Called when the first copy is to be watched.
void SetEditedCopiesWatcher(std::function<void()> start);
