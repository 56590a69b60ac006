#include "foundation/text/file_date.h"

#include <algorithm>

namespace {

constexpr FileTime kSecond = 1'000'000'000, kHour = 3600 * kSecond;

// Whether `a` is `b` without its last digits, as a file system or archive stores it: in steps from 100
// nanoseconds (NTFS) to a second (TAR, ZIP).
bool IsCutFrom(FileTime a, FileTime b) {
  constexpr FileTime kSteps[] = {100, 1'000, 1'000'000, 10'000'000, kSecond};
  return std::ranges::any_of(
      kSteps, [&](FileTime step) { return (a % step == 0 || b % step == 0) && a / step == b / step; });
}

}  // namespace

int CompareFileDates(const FileDate& a, const FileDate& b, bool oneHourDif, FileTime tolerance) {
  if (!a.exact || !b.exact) return CompareDosTimes(a.local, b.local, oneHourDif);
  const auto [early, late] = std::minmax(a.exact, b.exact);
  const std::uint64_t apart = static_cast<std::uint64_t>(late) - static_cast<std::uint64_t>(early);
  const bool hourApart = apart >= kHour - kFatStep && apart <= kHour + kFatStep &&
                         UnpackDosTime(a.local).Year == UnpackDosTime(b.local).Year;
  if (apart <= static_cast<std::uint64_t>(tolerance) || IsCutFrom(a.exact, b.exact) ||
      (oneHourDif && hourApart))
    return 0;
  return a.exact < b.exact ? -1 : 1;
}
