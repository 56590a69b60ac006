// Real keys and a real mouse: starts the program as its users do, drives it with xdotool and looks at its
// state from inside. Each file of this folder is a program and a test of its own, run by run.sh. Steps run
// beside the program and look at it through InWindow. They wait for states, never for times.
#pragma once

#include <QPoint>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "app/program.h"
#include "mainwin/ui/main_window.h"

namespace fs = std::filesystem;

// One run of the program, in a process of its own.
struct Session {
  const char* name;
  std::string arguments;  // of the program, for a shell
  std::vector<void (*)()> steps;
  std::string environment = {};  // "NAME=value"
};
// All that main() has to do: prepares the folders, then runs the sessions one after the other.
int RunSessions(int argc, char** argv, void (*prepare)(), const std::vector<Session>& sessions);

const fs::path& Home();  // fresh for each test
std::string Contents(const fs::path& file);
TZARVANE& Window();
std::string CursorName(Side side);
QPoint RowPoint(Side side, const std::string& name);  // on the screen

void Tool(const std::string& arguments);  // of xdotool
void Press(const std::string& keys);
void Type(const std::string& text);
void MouseTo(const std::function<QPoint()>& place);
void Quit();

[[noreturn]] void Fail(const std::string& what);  // leaves a picture of the screen
// Also fails when the window that is active then has a flaw, see window_check.h.
void WaitFor(const std::string& what, const std::function<bool()>& reached);
void WaitForWindow();
void WaitForList();  // until it has the keyboard for good
void WaitForFolder(Side side, const fs::path& folder);
void WaitForCursor(Side side, const std::string& name);
void WaitForSelected(Side side, const std::vector<std::string>& names);
void WaitForDialog(bool open);
void WaitForQuestion(const std::string& text);  // a dialog that shows it
void WaitForFile(const fs::path& file);
void WaitUntilGone(const fs::path& file);
