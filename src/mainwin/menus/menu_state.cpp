#include "mainwin/menus/menu_state.h"

#include "commands/subsystem.h"
#include "foundation/text/short_text.h"
#include "mainwin/layout.h"
#include "mainwin/open_connections.h"
#include "panels/model/panel_state.h"

namespace {

// The panel that a command is meant for; null unless it is `forActive` or its twin for one side.
const PanelState* PanelOf(int command, int forActive) {
  for (const Side side : kSides)
    if (command == CommandForSide(forActive, side)) return &Panel(side);
  return command == forActive ? &Panel(ActivePanel()) : nullptr;
}

}  // namespace

std::optional<bool> CommandMark(int command) {
  if (const CommandRow* row = FindCommand(command); row && row->mark) return row->mark();
  if (const LayoutSwitch* each = LayoutSwitchOf(command)) return LoadLayoutSettings().*each->on;
  return std::nullopt;
}

std::optional<bool> CommandEnabled(int command) {
  const bool needsConnection =
      command == cm_FtpDisconnect || command == cm_FtpAbort || command == cm_FtpResume;
  return needsConnection ? std::optional(AnyConnectionOpen()) : std::nullopt;
}

std::string CommandCaption(int command) {
  const PanelState* panel = PanelOf(command, cm_ActiveOwnMask);
  return panel ? ReplaceChar(panel->ownMask, '&', "&&") : std::string();
}
