#include "commands/commands.h"

#include <algorithm>

#include "commands/subsystem.h"
#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "panels/load.h"
#include "panels/tree/tree_cache.h"

bool KnownCommand(int number) {
  return std::ranges::count(kNamedCommands, number) > 0 || number == kFindFilesFrom ||
         number == kPressDriveButton || (number >= kFirstStartEntry && number <= kLastStartEntry);
}

void ExecuteCommand(const UserCommand& command) {
  const struct Afterwards {
    ~Afterwards() { UpdateTreeCaches(); }  // also after a command that failed
  } afterwards;
  if (const CommandRow* row = FindCommand(command.number))
    row->run(command);
  else if (KnownCommand(command.number))
    ShowNotSupported(PanelHost());
  else
    PanelHost().Box({.text = LoadLangString(text::kNotImplemented)});
}
