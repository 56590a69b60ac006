// What the program asks the desktop: fonts, size of the screen.
#pragma once

#include <string>
#include <string_view>

class QWidget;

bool FontExists(std::string_view family);
// "1920x1080 (8x16)": the settings section of everything that hangs on the screen.
std::string GetResolutionKey();
// Size and place of a dialog, kept from run to run. `prefix` begins its keys. False: none are kept.
bool LoadWindowPos(QWidget& window, const std::string& prefix);
void SaveWindowPos(const QWidget& window, const std::string& prefix);
