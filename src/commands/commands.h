// What the user can do, by number: menu items, keys, buttons and messages all end here. Each subsystem enters
// its handlers at start. A handler works on the panels (panels/model/panel_state.h) and asks through
// PanelHost(), so that it needs no window; those that open one stand in a folder ui/.
#pragma once

#include <cstdint>
#include <functional>

#include "foundation/work/messages.h"

struct UserCommand {
  int number = 0;
  std::int64_t argument = 0;
  Modifiers modifiers = {};  // held when the key or click came that caused it
};

// A number that is not known to KnownCommand may not be entered.
void SetCommand(int number, std::function<void(const UserCommand&)> run);
// 100 + action for the left panel, 200 + action for the right one, 300 + action for the active one.
void SetPanelCommand(int action, std::function<void(int side, const UserCommand&)> run);
bool KnownCommand(int number);

// A known command without a handler says that it is not supported, any other that it is not implemented.
void ExecuteCommand(const UserCommand& command);
// Runs after every command, also after one that failed. Set once at start.
void SetAfterCommand(std::function<void()> run);
