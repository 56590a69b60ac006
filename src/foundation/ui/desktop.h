// What the program asks the desktop: fonts, size of the screen, where windows stand.
#pragma once

#include <string>
#include <string_view>

#include "platform/errors.h"

class IniFile;
class QRect;
class QSize;
class QWidget;

// Natively, not through Xwayland. No window knows its position there, or what lies beside or over it.
bool OnWayland();
bool FontExists(std::string_view family);
// "1920x1080 (8x16)": the settings section of everything that hangs on the screen.
std::string GetResolutionKey();
// The largest inside of a window on the screen where `widget` is.
QSize RoomForWindow(const QWidget& widget);
// The inside of a window as it is when it does not fill the screen; the frame of that place is not known.
QRect NormalPlace(const QWidget& window);
void RestorePlace(QWidget& window, const QRect& place);  // only its size, when it lies on no screen
// Writes the normal place under the keys `prefix`X, Y, DX and DY. On Wayland the saved position stays.
IoError SaveNormalPlace(const QWidget& window, IniFile& file, const std::string& section,
                        const std::string& prefix = {});
// Size and place of a dialog, kept from run to run. `prefix` begins its keys. False: none are kept.
bool LoadWindowPos(QWidget& window, const std::string& prefix);
void SaveWindowPos(const QWidget& window, const std::string& prefix);

// Opens the window while the user goes on in the main window.
void ShowBehind(QWidget& window);
