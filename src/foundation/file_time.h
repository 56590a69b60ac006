// Between exact times and packed local DOS times. A time before 1980 or after 2107 becomes the first or the
// last one that DOS can say, never 0 or -1, which mean "no date".
#pragma once

#include <cstdint>

#include "platform/files.h"

std::uint32_t FileTimeToPacked(FileTime time);
FileTime PackedToFileTime(std::uint32_t packed);

// Seconds since 1970. Without date rules the zone's offset outside summer time counts for the whole year.
std::uint32_t UnixToDosTime(std::int64_t seconds, bool useDateRules = true);
std::int64_t DosToUnixTime(std::uint32_t packed, bool useDateRules = true);
// Minutes that turn local time into UTC when added, at that instant.
int GetTimeZoneBias(std::int64_t seconds, bool useDateRules = true);
