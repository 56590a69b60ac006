#include "platform/desktop/terminal.h"

#include <algorithm>
#include <string>
#include <vector>

#include "platform/host_path.h"
#include "platform/paths.h"
#include "platform/process/environment.h"

namespace {

struct Terminal {
  const char* name;
  std::vector<const char*> options;  // those before the program to run; it must not end before that program
};
const Terminal kTerminals[] = {
    {"gnome-terminal", {"--wait", "--"}},
    {"mate-terminal", {"--disable-factory", "-x"}},
    {"xfce4-terminal", {"--disable-server", "-x"}},
    {"konsole", {"-e"}},
    {"alacritty", {"-e"}},
    {"kitty", {}},
    {"foot", {}},
    {"xterm", {"-e"}},
};

std::string FindTerminal() {
  const std::string own = HostEnv("TERMINAL");
  for (const std::string& name : {own, std::string(kAnyTerminal)}) {
    const std::string program = name.starts_with('/') ? ProgramPath(name) : FindProgram(name);
    if (!program.empty()) return program;
  }
  for (const Terminal& terminal : kTerminals) {
    if (const std::string program = FindProgram(terminal.name); !program.empty()) return program;
  }
  return std::string(kAnyTerminal);
}

}  // namespace

Command TerminalCommand() {
  Command command{FindTerminal(), {}, {}};
  // x-terminal-emulator (Debian's alternatives) is a link to the real terminal, or to a wrapper of it.
  std::string real = RealPath(HostPath(command.program));
  real.erase(0, real.rfind('/') + 1);
  if (real.ends_with(".wrapper")) real.resize(real.size() - 8);
  const auto known = std::find_if(std::begin(kTerminals), std::end(kTerminals),
                                  [&](const Terminal& each) { return real == each.name; });
  if (known == std::end(kTerminals)) {
    command.arguments.push_back(Argument().Text("-e"));
    return command;
  }
  if (const std::string program = FindProgram(known->name); !program.empty()) command.program = program;
  for (const char* option : known->options) command.arguments.push_back(Argument().Text(option));
  return command;
}

IoError OpenTerminal(std::string_view folder) {
  return Start({FindTerminal(), {}, std::string(folder)});
}
