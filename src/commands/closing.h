// The end of the program has two halves: first every question, then, when the end is certain, every change.
#pragma once

#include "foundation/work/operation_host.h"

// What is still going on.
struct OpenWork {
  bool foreground = false;    // an operation that blocks the main window, or a tool that works there
  int background = 0;         // operations
  bool viewerSearch = false;  // a viewer searches
  bool openCopies = false;    // of packed or remote files, in other programs
};
OpenWork LookAtOpenWork();

// Asks where something would be lost, and changes nothing.
bool MayClose(const OpenWork& work, OperationHost& host);

// Saves the settings and cancels every operation. Once; the subsystems close first.
void CommitClose();
bool Closing();  // the end is certain
// Gives cancelled operations some seconds to clean up behind themselves. False: one of them still hangs.
bool WaitForOperations(int seconds);
