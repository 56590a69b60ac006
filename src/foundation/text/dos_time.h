// Dates and times as lists, archives and servers keep them: local time in 32 bits, two seconds exact, from
// 1980 to 2107. How they are written, read, compared and shifted.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files/entry.h"

using DosTime = std::uint32_t;  // the date in the upper half, the time in the lower one
constexpr DosTime kNoDosTime = 0;
// 0, -1 and -2 stand for "no date".
constexpr bool HasDate(DosTime time) {
  return time != 0 && time < 0xFFFFFFFEu;
}

struct TDosTimeRec {
  std::uint16_t Year = 1980, Month = 1, Day = 1, Hour = 0, Min = 0, Sec = 0;
  bool operator==(const TDosTimeRec&) const = default;
};
TDosTimeRec UnpackDosTime(DosTime time);
DosTime PackDosTime(const TDosTimeRec& time);

// Times outside the range become its first or last one, never "no date".
DosTime FileTimeToPacked(FileTime time);
FileTime PackedToFileTime(DosTime time);                          // 0 for no date
std::optional<FileTime> FileTimeOfDigits(std::string_view text);  // "20261231235958", in UTC
std::string FileTimeToDigits(FileTime time);
DosTime CurrentDosTime();

// In the user's order and with his separators.
std::string FormatDosDate(DosTime time, bool fourDigitYear);
std::string FormatDosTime(DosTime time, bool seconds, bool amPm = false);  // amPm: 02:05p
std::string DosTimeToDigits(DosTime time);                                 // 20031231235958

// Dates are read in the user's order; two digits mean 1980 to 2079. Nothing for what is no date or time.
std::optional<DosTime> ParseDateText(std::string_view text);        // with time 0
std::optional<std::uint16_t> ParseTimeText(std::string_view text);  // the lower half; 7:30pm, 12a

// -1, 0, 1. Two seconds apart is equal; with `oneHourDif` also exactly one hour, as summer time leaves it.
int CompareDosTimes(DosTime a, DosTime b, bool oneHourDif = false);
// Stop at both ends of the range; "no date" stays.
DosTime AddMinutesToDosTime(DosTime time, std::int64_t minutes);
DosTime AddHoursToDosTime(DosTime time, int hours);

bool LeapYear(int year);
int DaysInMonth(int month, int year);
