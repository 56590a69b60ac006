#include "foundation/text/dos_time.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <ctime>

#include "platform/ascii.h"
#include "platform/unicode.h"

namespace {

using namespace std::chrono;

constexpr DosTime kFirst = 1 << 21 | 1 << 16;
constexpr DosTime kLast = 127u << 25 | 12 << 21 | 31 << 16 | 23 << 11 | 59 << 5 | 29;
constexpr FileTime kSecond = 1'000'000'000;

std::string TwoDigits(int number) {
  return {static_cast<char>('0' + number / 10 % 10), static_cast<char>('0' + number % 10)};
}

// The run of digits at the beginning of the text, which then begins behind the one character after it.
int TakeNumber(std::string_view& text) {
  int number = 0;
  std::size_t at = 0;
  for (; at < text.size() && IsDigit(text[at]); ++at)
    number = std::min(number * 10 + (text[at] - '0'), 65536);
  text.remove_prefix(std::min(at + 1, text.size()));
  return number;
}

bool TakeEnding(std::string_view& text, std::string_view ending) {
  if (text.size() < ending.size() || !SameNoCase(text.substr(text.size() - ending.size()), ending))
    return false;
  text.remove_suffix(ending.size());
  return true;
}

// The places of year, month and day among the three numbers of a date.
std::array<int, 3> Places(DateOrder order) {
  switch (order) {
    case DateOrder::MonthDayYear:
      return {2, 0, 1};
    case DateOrder::DayMonthYear:
      return {2, 1, 0};
    case DateOrder::YearMonthDay:
      break;
  }
  return {0, 1, 2};
}

bool IsRealDate(const TDosTimeRec& t) {
  return t.Month >= 1 && t.Month <= 12 && t.Day >= 1 && t.Day <= DaysInMonth(t.Month, t.Year);
}

sys_seconds SecondsOf(const TDosTimeRec& t) {
  return sys_days(year(t.Year) / t.Month / t.Day) + hours(t.Hour) + minutes(t.Min) + seconds(t.Sec);
}

}  // namespace

TDosTimeRec UnpackDosTime(DosTime time) {
  auto bits = [&](int from, int count) {
    return static_cast<std::uint16_t>(time >> from & ((1 << count) - 1));
  };
  return {static_cast<std::uint16_t>(1980 + bits(25, 7)), bits(21, 4), bits(16, 5), bits(11, 5), bits(5, 6),
          static_cast<std::uint16_t>(2 * bits(0, 5))};
}

DosTime PackDosTime(const TDosTimeRec& t) {
  const DosTime date = (t.Year - 1980u) * 512 + t.Month * 32u + t.Day;
  return date << 16 | (t.Hour * 2048u + t.Min * 32u + t.Sec / 2u);
}

DosTime FileTimeToPacked(FileTime time) {
  const std::time_t seconds = time / kSecond - (time % kSecond < 0);
  std::tm local;
  if (!localtime_r(&seconds, &local)) return time < 0 ? kFirst : kLast;
  if (local.tm_year < 80) return kFirst;
  if (local.tm_year > 207) return kLast;
  auto field = [](int value) { return static_cast<std::uint16_t>(value); };
  return PackDosTime({field(local.tm_year + 1900), field(local.tm_mon + 1), field(local.tm_mday),
                      field(local.tm_hour), field(local.tm_min), field(std::min(local.tm_sec, 59))});
}

FileTime PackedToFileTime(DosTime time) {
  const TDosTimeRec t = UnpackDosTime(time);
  if (!HasDate(time) || !IsRealDate(t)) return 0;
  std::tm local = {};
  local.tm_year = t.Year - 1900;
  local.tm_mon = t.Month - 1;
  local.tm_mday = t.Day;
  local.tm_hour = t.Hour;
  local.tm_min = t.Min;
  local.tm_sec = t.Sec;
  local.tm_isdst = -1;
  return std::mktime(&local) * kSecond;
}

DosTime CurrentDosTime() {
  return FileTimeToPacked(std::time(nullptr) * kSecond);
}

std::string FormatDosDate(DosTime time, bool fourDigitYear) {
  const TDosTimeRec t = UnpackDosTime(time);
  const Locale& locale = UserLocale();
  const auto [year, month, day] = Places(locale.dateOrder);
  std::string fields[3];
  fields[year] = fourDigitYear ? std::to_string(t.Year) : TwoDigits(t.Year);
  fields[month] = TwoDigits(t.Month);
  fields[day] = TwoDigits(t.Day);
  return fields[0] + locale.dateSeparator + fields[1] + locale.dateSeparator + fields[2];
}

std::string FormatDosTime(DosTime time, bool seconds, bool amPm) {
  const TDosTimeRec t = UnpackDosTime(time);
  const std::string& separator = UserLocale().timeSeparator;
  const int hour = !amPm ? t.Hour : t.Hour % 12 == 0 ? 12 : t.Hour % 12;
  std::string text = TwoDigits(hour) + separator + TwoDigits(t.Min);
  if (seconds) text += separator + TwoDigits(t.Sec);
  if (amPm) text += t.Hour > 11 ? 'p' : 'a';
  return text;
}

std::string DosTimeToDigits(DosTime time) {
  const TDosTimeRec t = UnpackDosTime(time);
  return std::to_string(t.Year) + TwoDigits(t.Month) + TwoDigits(t.Day) + TwoDigits(t.Hour) +
         TwoDigits(t.Min) + TwoDigits(t.Sec);
}

std::optional<DosTime> ParseDateText(std::string_view text) {
  if (text.empty() || !IsDigit(text[0])) return std::nullopt;
  int numbers[3];
  for (int& number : numbers) number = TakeNumber(text);
  auto [year, month, day] = Places(UserLocale().dateOrder);
  int fullYear = numbers[year];
  if (fullYear < 100) fullYear += fullYear < 80 ? 2000 : 1900;
  if (fullYear < 1980 || fullYear > 2107 || numbers[month] > 12 || numbers[day] > 31) return std::nullopt;
  const TDosTimeRec t{static_cast<std::uint16_t>(fullYear), static_cast<std::uint16_t>(numbers[month]),
                      static_cast<std::uint16_t>(numbers[day])};
  if (!IsRealDate(t)) return std::nullopt;
  return PackDosTime(t);
}

std::optional<std::uint16_t> ParseTimeText(std::string_view text) {
  const bool afternoon = TakeEnding(text, "pm") || TakeEnding(text, "p");
  const bool morning = !afternoon && (TakeEnding(text, "am") || TakeEnding(text, "a"));
  if (text.empty() || !IsDigit(text[0])) return std::nullopt;
  int hour = TakeNumber(text);
  const int minute = TakeNumber(text), second = TakeNumber(text);
  if (hour > 23 || minute > 59 || second > 59) return std::nullopt;
  if (afternoon && hour <= 11) hour += 12;
  if (morning && hour == 12) hour = 0;
  return static_cast<std::uint16_t>(hour * 2048 + minute * 32 + second / 2);
}

int CompareDosTimes(DosTime a, DosTime b, bool oneHourDif) {
  auto secondsOfDay = [](DosTime time) {
    const TDosTimeRec t = UnpackDosTime(time);
    return t.Hour * 3600 + t.Min * 60 + t.Sec;
  };
  if (a >> 16 == b >> 16 && std::abs(secondsOfDay(a) - secondsOfDay(b)) <= 2) return 0;
  const int result = a < b ? -1 : 1;
  const TDosTimeRec first = UnpackDosTime(a), second = UnpackDosTime(b);
  if (!oneHourDif || first.Year != second.Year || !IsRealDate(first) || !IsRealDate(second)) return result;
  const auto apart = abs(SecondsOf(first) - SecondsOf(second));
  return abs(apart - hours(1)) <= seconds(2) ? 0 : result;
}

DosTime AddMinutesToDosTime(DosTime time, std::int64_t count) {
  constexpr std::int64_t kLongest = 200 * 366 * 24 * 60;  // minutes, more than from 1980 to 2107
  const TDosTimeRec t = UnpackDosTime(time);
  if (!HasDate(time) || !IsRealDate(t)) return time;
  const sys_seconds shifted = SecondsOf(t) + minutes(std::clamp(count, -kLongest, kLongest));
  const sys_days day = floor<days>(shifted);
  const year_month_day date(day);
  if (date.year() < year(1980)) return kFirst;
  if (date.year() > year(2107)) return kLast;
  const hh_mm_ss clock(shifted - day);
  auto field = [](auto value) { return static_cast<std::uint16_t>(value); };
  return PackDosTime({field(static_cast<int>(date.year())), field(static_cast<unsigned>(date.month())),
                      field(static_cast<unsigned>(date.day())), field(clock.hours().count()),
                      field(clock.minutes().count()), field(clock.seconds().count())});
}

std::optional<FileTime> FileTimeOfDigits(std::string_view text) {
  constexpr std::size_t kDigits = 14;
  if (text.size() != kDigits || text.find_first_not_of("0123456789") != text.npos) return std::nullopt;
  const auto number = [&](std::size_t at, std::size_t count) {
    return std::stoi(std::string(text.substr(at, count)));
  };
  const year_month_day date(year(number(0, 4)), month(static_cast<unsigned>(number(4, 2))),
                            day(static_cast<unsigned>(number(6, 2))));
  if (!date.ok()) return std::nullopt;
  const auto time = sys_days(date) + hours(number(8, 2)) + minutes(number(10, 2)) + seconds(number(12, 2));
  return nanoseconds(time.time_since_epoch()).count();
}

std::string FileTimeToDigits(FileTime time) {
  const auto moment = floor<seconds>(sys_time<nanoseconds>(nanoseconds(time)));
  const auto day = floor<days>(moment);
  const year_month_day date(day);
  const hh_mm_ss clock(moment - day);
  char text[32];
  std::snprintf(text, sizeof text, "%04d%02u%02u%02d%02d%02d", static_cast<int>(date.year()),
                static_cast<unsigned>(date.month()), static_cast<unsigned>(date.day()),
                static_cast<int>(clock.hours().count()), static_cast<int>(clock.minutes().count()),
                static_cast<int>(clock.seconds().count()));
  return text;
}

DosTime AddHoursToDosTime(DosTime time, int count) {
  return AddMinutesToDosTime(time, std::int64_t{60} * count);
}

bool LeapYear(int y) {
  return year(y).is_leap();
}

int DaysInMonth(int month, int y) {
  if (month == 2) return LeapYear(y) ? 29 : 28;
  return month == 4 || month == 6 || month == 9 || month == 11 ? 30 : 31;
}
