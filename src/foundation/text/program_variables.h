// What texts in settings, menus and commands say of the program: %NAME%, its folder and its former names.
#pragma once

#include <string>
#include <string_view>

// Replaces %NAME% by environment variables. Values may hold further names. A name that is not set ends the
// replacing: it and all behind it stay as written.
std::string ExpandPercentVars(std::string_view text);
std::string GetProgramDir();  // with a final backslash
void SetProgramPathVar();     // sets ZARVANE_PATH, for us and for the programs that we start

// Texts from language files and menus made for earlier versions call the program by its former names.
std::string ReplaceOldProductName(std::string_view text);
