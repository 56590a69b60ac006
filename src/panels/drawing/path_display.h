// Paths for the eye, in lists, captions and the prompt. They cannot be opened: use the path itself for that.
#pragma once

#include <string>
#include <string_view>

#include "panels/model/panel_state.h"

std::string PathForDisplay(std::string_view path);
// Names in capitals that are short enough get small letters: AUTOEXEC.BAT becomes Autoexec.bat.
std::string DisplayCaseName(std::string_view name);
std::string DisplayCasePath(std::string_view path);
// The place with a final delimiter: a server by its address, a shell folder by its name, an inner archive by
// its path through the outer ones.
std::string TextOfPlace(const Location& place);
std::string GetPanelPathCaption(const PanelState& panel);  // path and mask
std::string CommandLinePrompt(const PanelState& panel);    // c:\dir>
