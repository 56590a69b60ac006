// From seconds since 1970, as archives and servers give them, to packed local DOS times.
#pragma once

#include <cstdint>

#include "foundation/text/dos_time.h"

// Without `useDateRules` the offset of winter time counts for the whole year.
DosTime UnixToDosTime(std::int64_t seconds, bool useDateRules = true);
// Minutes that turn local time into UTC when added, at that instant.
int GetTimeZoneBias(std::int64_t seconds, bool useDateRules = true);
