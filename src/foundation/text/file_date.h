// When a file was changed, as exactly as its place tells. Local time alone cannot order two files of the hour
// that is repeated when summer time ends.
#pragma once

#include "foundation/text/dos_time.h"

struct FileDate {
  DosTime local = kNoDosTime;
  FileTime exact = 0;  // 0: its place keeps local times only
  bool IsAfter(const FileDate& other) const {
    return exact && other.exact ? exact > other.exact : local > other.local;
  }
};

constexpr FileTime kFatStep = 2'000'000'000;  // FAT and old archives keep every other second
// Like CompareDosTimes, but by the exact times where both are known. Those count as equal up to `tolerance`,
// and when one is the other without the digits that a file system or an archive did not keep.
int CompareFileDates(const FileDate& a, const FileDate& b, bool oneHourDif = false,
                     FileTime tolerance = kFatStep);
