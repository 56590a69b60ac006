// What the program asks the desktop: cursor, fonts, size of the screen.
#pragma once

#include <Qt>
#include <string>
#include <string_view>

// Over the whole program; the arrow lets each window show its own again. Returns what was shown before.
Qt::CursorShape SetAppCursor(Qt::CursorShape shape);
bool FontExists(std::string_view family);
// "1920x1080 (8x16)": the settings section of everything that hangs on the screen.
std::string GetResolutionKey();
