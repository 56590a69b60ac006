// The end of the program has two halves: first every question, then, when the end is certain, every change.
//
//   if (!MayClose(LookAtOpenWork(), host)) return;  // the user stays
//   CommitClose();                                  // no way back from here
//   WaitForOperations(10);
#pragma once

#include "foundation/work/operation_host.h"

// What is still going on.
struct OpenWork {
  bool foreground = false;    // an operation that blocks the main window, or a tool that works there
  int background = 0;         // how many operations run without blocking it
  bool viewerSearch = false;  // a viewer searches a file
  bool openCopies = false;    // copies of packed or remote files are open in other programs
};
OpenWork LookAtOpenWork();

// Asks where something would be lost, and changes nothing.
bool MayClose(const OpenWork& work, OperationHost& host);

// Saves the settings and cancels every operation. Once; the subsystems close first.
void CommitClose();
bool Closing();  // the end is certain
// Gives cancelled operations some seconds to clean up behind themselves. False: one of them still hangs.
bool WaitForOperations(int seconds);
