// The small commands on entries of a panel: new folders, attributes, occupied space.
#pragma once

#include <cstdint>
#include <functional>
#include <stop_token>
#include <string>
#include <string_view>

class QWidget;

void MakeDirectoryCommand(QWidget* window, int side);  // asks for the name
// `name` as a user types it: one folder, a chain or a full path. False: it was not made, and the user knows.
bool CreatePanelDirectory(QWidget* window, int side, std::string_view name);

void ChangeAttributesCommand(QWidget* window, int side);

// The selected entries, or with `cursorOnly` the one under the cursor. `archiveFolderSize` tells what lies in
// a folder of an archive.
using FolderSize = std::function<std::int64_t(std::string_view folder, std::stop_token stop)>;
void CalculateSpaceCommand(QWidget* window, int side, bool cursorOnly, const FolderSize& archiveFolderSize);
