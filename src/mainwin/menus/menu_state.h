// What the items of the menus show besides their caption, asked each time when a menu opens.
#pragma once

#include <optional>
#include <string>

std::optional<bool> CommandMark(int command);     // whether it is checked; empty for one that is no switch
std::optional<bool> CommandEnabled(int command);  // empty: the menu script decides
std::string CommandCaption(int command);          // of items whose caption changes, with "&" doubled; else ""
