// What the user can do, by number: menu items, keys, buttons and messages all end here. The handlers come
// with their subsystems (subsystem.h). A handler works on the panels (panels/model/panel_state.h) and asks
// through PanelHost(), so that it needs no window; those that open one stand in a folder ui/.
#pragma once

#include <cstdint>

#include "commands/command_ids.h"  // made from resources/zarvane.inc
#include "foundation/work/messages.h"
#include "panels/model/side.h"

// Commands that users cannot name.
constexpr int kFindFilesFrom = 517;      // argument: where the search starts
constexpr int kPressDriveButton = 1000;  // argument: its character, below 0 for the other panel
constexpr int kFirstStartEntry = 701, kLastStartEntry = 898;

struct UserCommand {
  int number = 0;
  std::int64_t argument = 0;
  Modifiers modifiers = {};  // held when the key or click came that caused it
};

bool KnownCommand(int number);
// A known command without a handler says that it is not supported, any other that it is not implemented.
void ExecuteCommand(const UserCommand& command);

// Commands for a panel come in threes. From cm_ActiveTree this makes cm_LeftTree or cm_RightTree.
constexpr int CommandForSide(int forActive, Side side) {
  return forActive - cm_ActiveBrief + (side == kLeft ? cm_LeftBrief : cm_RightBrief);
}
