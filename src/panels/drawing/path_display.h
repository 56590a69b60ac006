// Paths as lists, captions and the prompt show them. What is shown is never read back.
#pragma once

#include <string>
#include <string_view>

#include "panels/model/panel_state.h"

std::string PathForDisplay(std::string_view path);
// Names in capitals that are short enough get small letters: AUTOEXEC.BAT becomes Autoexec.bat.
std::string DisplayCaseName(std::string_view name);
std::string DisplayCasePath(std::string_view path);
// With a final delimiter: a server by its address, a shell folder by its name, an inner archive by its way.
std::string TextOfPlace(const Location& place);
std::string GetPanelPathCaption(const PanelState& panel);  // path and mask
std::string CommandLinePrompt(const PanelState& panel);    // c:\dir>
