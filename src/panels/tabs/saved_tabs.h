// Folder tabs from run to run, and in tab files. Nothing here opens an archive, a server or a share, but for
// the one tab that becomes the current one.
#pragma once

#include <string_view>

#include "panels/model/location.h"
#include "panels/model/side.h"
#include "platform/errors.h"

// In the settings file the current tab has no path: it is `current`, where the panel starts.
void LoadDirTabs(Side side, const Location& current);
[[nodiscard]] IoError SaveDirTabs(Side side);

// A tab file holds the tabs of `side` as the active ones, and perhaps those of the other side.
[[nodiscard]] IoError SaveTabFile(Side side, std::string_view file, bool bothSides);
void LoadTabFile(Side side, std::string_view file, bool keepCurrent);
