// The one door through which a subsystem enters the program: a plain value that app/main.cpp installs. All of
// it is called in the window's thread.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "commands/closing.h"
#include "commands/commands.h"
#include "commands/file_keys.h"
#include "panels/place_provider.h"

struct CommandRow {
  int number;
  std::function<void(const UserCommand&)> run;
  std::function<bool()> mark = {};  // whether its menu item is checked
};

struct FileCallRow {
  FileCall call;
  std::function<void(const FileOrder&)> run;
};

struct MessageRow {
  int id;
  std::function<void(const Message&)> handle;
};

struct Subsystem {
  std::vector<CommandRow> commands = {};
  std::vector<FileCallRow> fileCalls = {};
  std::vector<MessageRow> messages = {};  // several subsystems may listen to one
  std::vector<std::shared_ptr<PlaceProvider>> places = {};
  std::function<void(OpenWork&)> openWork = {};  // notes what is still going on
  std::function<void()> closing = {};            // the end is certain
  std::function<void()> unloadPlugins = {};

  void Add(std::initializer_list<CommandRow> rows) { commands.insert(commands.end(), rows); }
  // The rows for the left, the right and the active panel, by the last one's name. `mark` as in CommandRow.
  void AddForPanels(int forActive, const std::function<void(Side, const UserCommand&)>& run,
                    const std::function<bool(const PanelState&)>& mark = {});
};

// Throws std::logic_error, and installs nothing, for an unknown command and for a second handler of a command
// or a file call.
void Install(Subsystem subsystem);
void UninstallAll();  // for tests, before the windows go that the handlers refer to

const std::vector<Subsystem>& Subsystems();  // in the order of their installation
const CommandRow* FindCommand(int number);   // null: it has no handler
const FileCallRow* FindFileCall(FileCall call);
// By everybody who listens to it; by nobody once the end is certain.
void HandleMessage(const Message& message);
