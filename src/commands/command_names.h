// Names of commands ("cm_ReReadPanel"), by which buttons, menus, keys and hotlists may call them. They stand
// in the file zarvane.inc beside the program: name=number;description.
#pragma once

#include <string>
#include <string_view>
#include <vector>

std::string CommandNameFilePath();

class CommandNames {
 public:
  CommandNames() = default;                      // knows numbers only
  explicit CommandNames(std::string_view file);  // contents of a command-name file
  static CommandNames Load();                    // empty when the file cannot be read
  bool Empty() const { return commands_.empty(); }
  // 0 for an empty text; -1 for what is neither a number nor a known name: a program or document to run.
  int NumberOf(std::string_view text) const;

 private:
  struct Command {
    std::string name;
    int number;
  };
  std::vector<Command> commands_;
};

// For the lists from which users choose a command: each name with its description in parentheses.
std::vector<std::string> CommandNameLines(std::string_view file);

// What choosing an entry of the start menu or the directory hotlist does, by its stored command.
struct MenuEntryAction {
  enum Kind { Nothing, RunCommand, RunEntry } kind;
  int command = 0;
};
MenuEntryAction MenuEntryCommand(std::string_view stored, const CommandNames& names);
