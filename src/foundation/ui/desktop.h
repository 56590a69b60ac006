// What the program asks the desktop: fonts, size of the screen.
#pragma once

#include <string>
#include <string_view>

class QRect;
class QWidget;

bool FontExists(std::string_view family);
// "1920x1080 (8x16)": the settings section of everything that hangs on the screen.
std::string GetResolutionKey();
// The inside of a window as it is when it does not fill the screen; the frame of that place is not known.
QRect NormalPlace(const QWidget& window);
void RestorePlace(QWidget& window, const QRect& place);  // only its size, when it lies on no screen
// Size and place of a dialog, kept from run to run. `prefix` begins its keys. False: none are kept.
bool LoadWindowPos(QWidget& window, const std::string& prefix);
void SaveWindowPos(const QWidget& window, const std::string& prefix);
