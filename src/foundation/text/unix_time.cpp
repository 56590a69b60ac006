#include "foundation/text/unix_time.h"

#include <algorithm>
#include <ctime>

namespace {
constexpr std::int64_t kSecond = 1'000'000'000, kHalfYear = 182 * 24 * 3600;

std::tm Local(std::int64_t seconds) {
  std::time_t time = seconds;
  std::tm local{};
  localtime_r(&time, &local);
  return local;
}
}  // namespace

int GetTimeZoneBias(std::int64_t seconds, bool useDateRules) {
  std::tm local = Local(seconds);
  if (!useDateRules && local.tm_isdst > 0) {
    std::tm other = Local(seconds - kHalfYear);
    if (other.tm_isdst > 0) other = Local(seconds + kHalfYear);
    local = other;
  }
  return static_cast<int>(-local.tm_gmtoff / 60);
}

DosTime UnixToDosTime(std::int64_t seconds, bool useDateRules) {
  seconds = std::clamp<std::int64_t>(seconds, 0, 5'000'000'000);  // both ends lie outside what DOS can say
  if (!useDateRules) seconds += (GetTimeZoneBias(seconds) - GetTimeZoneBias(seconds, false)) * 60;
  return FileTimeToPacked(seconds * kSecond);
}
