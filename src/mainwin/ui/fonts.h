// The fonts of the main window, kept for each resolution of the screen.
#pragma once

#include <QFont>
#include <string>

struct WindowFonts {
  QFont list, window, dialog;
  int iconSize = 16;
};
// Where the settings name no font, the desktop's own counts. Hands the dialog font on to SetDialogFont.
WindowFonts LoadFonts(const std::string& section);
// The user's language file. Old ones are written for the character set of the dialog font.
void ReadLanguage(const std::string& section);
