#include "tools/sync/server_times.h"

#include <cmath>

#include "remote/tree_transfer.h"

namespace tools {

namespace {

DosTime AddHours(DosTime time, double hours) {
  return AddMinutesToDosTime(time, std::lround(hours * 60));
}

double HoursBetween(FileTime from, FileTime to) {
  constexpr FileTime kHour = 3'600'000'000'000;
  return static_cast<double>(to - from) / kHour;
}

// Of this computer, at that time.
double HoursEastOfUtc(DosTime local) {
  return HoursBetween(PackedToFileTime(local), FileTimeOfDigits(DosTimeToDigits(local)).value_or(0));
}

// Then it has no summer time, so the difference changes with ours.
bool ListsUtc(double hourOffset) {
  return hourOffset == HoursEastOfUtc(CurrentDosTime());
}

}  // namespace

DosTime LocalTimeOf(const FileData& listed, double hourOffset) {
  if (!HasDate(listed.DateTime) || (listed.Flags & flag::kZoneKnown)) return listed.DateTime;
  return ListsUtc(hourOffset)
             ? FileTimeToPacked(FileTimeOfDigits(DosTimeToDigits(listed.DateTime)).value_or(0))
             : AddHours(listed.DateTime, hourOffset);
}

DosTime ServerTimeOf(DosTime local, double hourOffset, bool speaksUtc) {
  return AddHours(local, -(speaksUtc || ListsUtc(hourOffset) ? HoursEastOfUtc(local) : hourOffset));
}

std::optional<double> MeasureHourOffset(FileTime made, DosTime listed, double known) {
  constexpr int kMostApart = 26;
  const double exact = HoursBetween(PackedToFileTime(listed), made);
  if (std::abs(exact) > kMostApart) return std::nullopt;
  // Smaller differences are those of clocks. A few zones have quarters of an hour.
  constexpr double kListedMinutes = 2.0 / 60;
  const double quarter = std::round(4 * exact) / 4;
  const double rounded = std::abs(quarter - exact) <= kListedMinutes ? quarter : std::round(2 * exact) / 2;
  return std::abs(known - exact) < std::abs(rounded - exact) ? known : rounded;
}

bool KeepsDate(DosTime there, DosTime given) {
  constexpr DosTime kSeconds = 0x1F;
  const FileTime time = PackedToFileTime(there);
  return remote::MayBeSameTime(time, PackedToFileTime(given)) ||
         remote::MayBeSameTime(time, PackedToFileTime(given & ~kSeconds));
}

}  // namespace tools
