// Giving a volume another label. It needs root, and not every file system can do it while it is mounted.
#pragma once

#include <string_view>

#include "platform/drives/volumes.h"

int LongestLabel(const Volume& volume);  // in bytes
[[nodiscard]] IoError SetVolumeLabel(const Volume& volume, std::string_view label);
