// What the command line asks for, and which settings files are used.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// HandOver: a running instance gets the paths, whatever the setting `onlyOnce` says.
enum class InstanceMode { BySetting, AlwaysNew, HandOver };

struct StartOptions {
  InstanceMode instanceMode = InstanceMode::BySetting;
  int delay = 0;                              // seconds before the window is made
  std::string left, right;                    // start paths; empty: the saved ones
  std::string settingsFile, ftpSettingsFile;  // empty: not named here
};

// The words as the system hands them over, without the program's own name.
StartOptions ParseCommandLine(const std::vector<std::string>& words);
// Decides which settings files are used, once and before any thread starts: those of the command line, else
// of the user's registry, else of the machine's, else the defaults. ".\" at the start is the program's
// folder.
void SettleSettingsFiles(const StartOptions& options);
bool IsPathArgument(std::string_view word);
// What the program prints, in place of starting, for --help and --version; "" for all else.
std::string PrintedAnswer(const std::vector<std::string>& words);
std::string MissingStartPaths(const std::vector<std::string>& words);  // a line for each, as it was typed
