// What the items of the menus show besides their caption, asked each time when a menu opens.
#pragma once

#include <optional>
#include <string>

std::optional<bool> CommandMark(int command);     // nothing for a command that is no switch
std::optional<bool> CommandEnabled(int command);  // nothing: as the menu script says
std::string CommandCaption(int command);          // of items whose caption changes, with "&" doubled; else ""
