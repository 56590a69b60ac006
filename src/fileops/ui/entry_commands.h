// The small commands on entries of a panel: new folders, attributes, occupied space.
#pragma once

#include <string_view>

#include "panels/model/side.h"

class QWidget;

void MakeDirectoryCommand(QWidget* window, Side side);  // asks for the name
// `name` as a user types it: one folder, a chain or a full path. False: it was not made, and the user knows.
bool CreatePanelDirectory(QWidget* window, Side side, std::string_view name);

void ChangeAttributesCommand(QWidget* window, Side side);

// The selected entries, or with `cursorOnly` the one under the cursor.
void CalculateSpaceCommand(QWidget* window, Side side, bool cursorOnly);
