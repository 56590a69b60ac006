// Running instances of the program and how they find each other. Each has a number, for which it holds a lock
// and listens on a socket in the user's runtime folder. The lock ends with the process, so a killed one frees
// its number.
#pragma once

#include <functional>
#include <string>

#include "platform/errors.h"

struct StartPaths {
  std::string left, right;  // absolute program paths; both empty: just come forward
  std::string activation;   // the token with which the window manager lets a window come forward
};

struct InstanceAnswer {
  bool handedOver = false;  // a running instance took the paths: end now
  int number = 1;           // else ours: the lowest free one, 1 to 99; 1 also where no lock can be had
};
// One step under one lock: hands the paths to the instance that was active last, or takes a number. With
// `alwaysNew` no other instance is asked.
InstanceAnswer StartInstance(const StartPaths& paths, bool alwaysNew);
// Requests that arrive before this is set wait. Called on a thread of the platform.
void OnStartPaths(std::function<void(const StartPaths&)> arrived);
void NoteActivated();  // this instance is now the one active last
bool OtherInstanceRuns();
void EndInstance();
