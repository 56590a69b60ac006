// Section [Shortcuts] as the page "Misc." edits it. Lines are compared by the key that they mean.
#pragma once

#include <string>
#include <vector>

#include "mainwin/input/shortcuts.h"

namespace config {

std::vector<std::string> HotkeyNames();                                // "F1" ... "DOWN"
std::string HotkeyText(const Modifiers& held, std::string_view name);  // "CS+F5"

// What the key runs, as it is stored; "" when the user has not assigned it.
std::string AssignedCommand(std::string_view keyText, const CommandNames& names);
// Replaces every line of that key. Without a command the key has its usual meaning again.
[[nodiscard]] IoError AssignCommand(std::string_view keyText, std::string_view command);

// The lines that name no key or no command, as they stand there.
std::vector<std::string> FaultyHotkeys(const Pairs& section, const CommandNames& names);
void TellFaultyHotkeys();  // of the user's settings, if there are any

}  // namespace config
