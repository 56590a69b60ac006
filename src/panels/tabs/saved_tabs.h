// Folder tabs in the settings file and in tab files. Loading opens only the place of the current tab:
// archives, servers and shares of the others are opened when the user selects them.
#pragma once

#include <string_view>

#include "panels/model/location.h"
#include "panels/model/side.h"
#include "platform/errors.h"

// The settings file has no path for the current tab: it stands at `current`, where the panel starts.
void LoadDirTabs(Side side, const Location& current);
[[nodiscard]] IoError SaveDirTabs(Side side);

// A tab file holds the tabs of `side` as the active ones, and perhaps those of the other side.
[[nodiscard]] IoError SaveTabFile(Side side, std::string_view file, bool bothSides);
void LoadTabFile(Side side, std::string_view file, bool keepCurrent);
