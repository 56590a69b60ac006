#include "remote/listing/list_fields.h"

#include <algorithm>
#include <charconv>
#include <climits>

#include "foundation/text/number_text.h"
#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/unicode.h"

namespace remote {
namespace {

constexpr auto npos = std::string_view::npos;
constexpr std::string_view kSeparators = "\t ,-/", kSeparatorsAndDot = "\t ,-./";

// English, German and French, in rows of twelve.
constexpr std::string_view kMonthNames[] = {
    "JAN", "FEB", "MAR",    "APR", "MAY", "JUN", "JUL", "AUG", "SEP", "OCT", "NOV", "DEC",  //
    "",    "",    "M\xC4R", "",    "MAI", "",    "",    "",    "",    "OKT", "",    "DEZ",  //
    "",    "FEV", "MRZ",    "AVR", "",    "JUI"};

char UpperLatin1(char c) {
  const auto code = static_cast<std::uint8_t>(c);
  return (code >= 'a' && code <= 'z') || (code >= 0xE0 && code <= 0xFE && code != 0xF7) ? char(code - 32) : c;
}

int SmallNumber(std::string_view digits) {
  return static_cast<int>(std::min<std::uint64_t>(ToNumber(digits).value_or(0), 99'999));
}

// Takes the digits off the end of `text`, and the blanks behind them.
std::string_view TakeLastDigits(std::string_view& text) {
  text = text.substr(0, text.find_last_not_of(' ') + 1);
  const std::string_view digits = text.substr(text.find_last_not_of("0123456789") + 1);
  text.remove_suffix(digits.size());
  return digits;
}

// By its place: mode, links, owner, group, size.
std::uint64_t GuessUnixSize(std::string_view text) {
  Scanner scanner{text};
  scanner.Word();
  if (const std::string_view links = scanner.Word(); !links.empty() && IsDigit(links[0])) scanner.Word();
  scanner.Word();
  scanner.Skip();
  return ToNumber(scanner.Digits()).value_or(kUnknownSize);
}

struct MonthPlace {
  int word = kNoMonthWord;
  std::size_t at = 0, end = 0;
};

MonthPlace FindMonth(std::string_view upper) {
  MonthPlace best;
  for (std::size_t at = 0; at < upper.size(); ++at) {
    if (at > 0 && !IsOneOf(upper[at - 1], kSeparators)) continue;
    const int word = MonthWordAt(upper, at);
    if (word >= best.word) continue;
    Scanner behind{upper, at + 3};
    if (at > 0 && !IsOneOf(behind.Peek(), kSeparators) &&
        !IsOneOf(upper[std::min(++behind.at, upper.size() - 1)], kSeparatorsAndDot))
      continue;
    const std::size_t end = behind.at;
    behind.Skip(kSeparatorsAndDot, 3);
    if (IsDigit(behind.Peek())) best = {word, at, end};
  }
  return best;
}

// "12:34", perhaps with AM or PM as a word of its own.
bool ReadTimeOfDay(Scanner scanner, ListDate& date) {
  scanner.Skip();
  const auto hour = scanner.ReadNumber();
  const auto minute = hour && scanner.EndedAsHour() ? scanner.ReadNumber() : std::nullopt;
  if (!minute) return false;
  date.hour = *hour;
  date.minute = *minute;
  if (const std::string_view half = scanner.Word(); half == "AM" || half == "PM")
    date.ApplyHalfOfDay(half == "PM");
  return true;
}

DosTime PackedFrom1980(ListDate date) {
  if (date.year < 1980) date.year = 1980, date.month = date.day = 1;
  return date.Packed();
}

}  // namespace

ListLine::ListLine(std::string_view bytes) : bytes_(bytes) {
  if (std::ranges::none_of(bytes, [](char c) { return c & 0x80; }) || !IsUtf8(bytes)) {
    text_ = bytes;
  } else {
    for (std::size_t at = 0; at < bytes.size();) {
      offsets_.push_back(at);
      const char32_t character = NextCharacter(bytes, at);
      text_ += character <= 0xFF ? static_cast<char>(character) : '\xBF';
    }
    offsets_.push_back(bytes.size());
  }
  upper_.resize(text_.size());
  std::ranges::transform(text_, upper_.begin(), UpperLatin1);
}

std::string ListLine::Bytes(std::size_t from, std::size_t to) const {
  to = std::min(to, text_.size());
  if (from >= to) return "";
  if (!offsets_.empty()) from = offsets_[from], to = offsets_[to];
  return std::string(bytes_.substr(from, to - from));
}

bool IsOneOf(char c, std::string_view these) {
  for (const char each : these)
    if (c == each) return true;
  return false;
}

bool Contains(std::string_view text, std::string_view part) {
  return text.find(part) != npos;
}

void Scanner::Skip(std::string_view these, std::size_t most) {
  for (; most > 0 && IsOneOf(Peek(), these); --most) ++at;
}

std::string_view Scanner::Digits() {
  const std::string_view rest = Rest();
  std::size_t count = 0;
  while (IsDigit(Peek())) ++at, ++count;
  return rest.substr(0, count);
}

std::string_view Scanner::Word() {
  Skip();
  const std::string_view word = Rest().substr(0, Rest().find(' '));
  at += word.size();
  return word;
}

std::optional<std::uint64_t> Scanner::ReadNumber64() {
  Scanner behind = *this;
  const auto number = ToNumber(behind.Digits());
  if (!number || IsLetter(behind.Peek())) return std::nullopt;
  ender = behind.Peek();
  at = std::min(behind.at + 1, text.size());
  return number;
}

std::optional<int> Scanner::ReadNumber() {
  Scanner behind = *this;
  const auto number = behind.ReadNumber64();
  if (!number || *number > INT_MAX / 2) return std::nullopt;  // leaves room for sums
  *this = behind;
  return static_cast<int>(*number);
}

bool Scanner::EndedAsHour() const {
  return ender == ':' || (ender == '.' && IsDigit(Peek()));
}

std::optional<std::uint64_t> ToNumber(std::string_view digits) {
  const auto number = WholeNumber<std::int64_t>(digits);
  return number && IsDigit(digits[0]) ? std::optional<std::uint64_t>(*number) : std::nullopt;
}

std::optional<double> ToFraction(std::string_view text) {
  if (text.find_first_not_of("0123456789.") != npos || text.empty()) return std::nullopt;
  double value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  return value;
}

std::string_view TrimmedEnd(std::string_view text) {
  return text.substr(0, text.find_last_not_of(" \t\r\n") + 1);
}

int MonthWordAt(std::string_view upper, std::size_t at) {
  if (at + 3 > upper.size() || !IsOneOf(upper[at], "JFMASOND")) return kNoMonthWord;
  const auto found = std::ranges::find(kMonthNames, upper.substr(at, 3));
  return found == std::end(kMonthNames) ? kNoMonthWord : static_cast<int>(found - kMonthNames);
}

std::optional<std::uint16_t> ParseModeBits(std::string_view nine) {
  if (nine.size() < 9) return std::nullopt;
  std::uint16_t mode = 0, specialBits = 0;
  for (int i = 0; i < 9; ++i) {
    const char c = nine[i], wanted = "rwx"[i % 3];
    const bool set = LowerAscii(c) == wanted || (wanted == 'x' && IsOneOf(c, "st"));
    const bool special = IsOneOf(LowerAscii(c), "lst");
    if (!set && c != '-' && special != (wanted == 'x')) return std::nullopt;
    mode = mode << 1 | set;
    if (wanted == 'x') specialBits = specialBits << 1 | IsOneOf(LowerAscii(c), "st");
  }
  return specialBits << 9 | mode;
}

bool IsBracketRights(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  if (!text.starts_with('[')) return false;
  const std::size_t end = text.find_first_of("] ");
  return end != npos && end >= 6 && text[end] == ']';
}

bool LinkTargetLooksLikeFile(std::string_view target) {
  const std::string_view name = StrAfterLast(target, '/');
  const std::size_t dot = name.find('.');
  return dot != npos && (!name.substr(dot).starts_with("..") || name.find('.', dot + 2) != npos);
}

DosTime ListDate::Packed() const {
  if (year < 1980 || year > 2107 || month < 1 || month > 12 || day < 1 || day > 31) return kUnknownDate;
  const bool timed = !dateOnly && hour <= 23 && minute <= 59 && second <= 59;
  const auto word = [](int value) { return static_cast<std::uint16_t>(value); };
  if (!timed) return PackDosTime({word(year), word(month), word(day)}) | kUnknownTimeOfDay;
  return PackDosTime({word(year), word(month), word(day), word(hour), word(minute), word(second)});
}

// The server's clock may be up to two days ahead, so on New Year's Eve it may list January.
void ListDate::TakeYearFrom(const TDosTimeRec& today) {
  const int ahead = month - today.Month;
  year = today.Year - (ahead > 1 || (ahead == 1 && day > 2) || (ahead == 0 && day > today.Day + 2));
  if (today.Month == 12 && month == 1 && day + 31 <= today.Day + 2) ++year;
}

void ListDate::ApplyHalfOfDay(bool pm) {
  if (hour <= 12) hour = hour % 12 + (pm ? 12 : 0);
}

int FullYear(int year) {
  return year < 80 ? year + 2000 : year < 200 ? year + 1900 : year;
}

DosTime ParseYearOrTime(Scanner scanner, ListDate date, const TDosTimeRec& today) {
  const std::string_view field = scanner.Word();
  if (field.find(':') == npos) {
    if (!ToNumber(field)) return kUnknownDate;
    date.year = FullYear(SmallNumber(field));
    date.dateOnly = !ReadTimeOfDay(scanner, date);
    return PackedFrom1980(date);
  }
  Scanner time{field};
  for (int* part : {&date.hour, &date.minute, &date.second}) {
    *part = SmallNumber(time.Digits());
    ++time.at;
  }
  if (field.size() > 5 && field[5] == ':' && !date.year) date.year = SmallNumber(scanner.Word().substr(0, 4));
  if (!date.year) date.TakeYearFrom(today);
  return PackedFrom1980(date);
}

void ParseUnixDateSize(std::string_view upper, const TDosTimeRec& today, ListEntry& entry) {
  entry.time = kUnknownDate;
  entry.size = GuessUnixSize(upper);
  const MonthPlace month = FindMonth(upper);
  if (month.word == kNoMonthWord) return;
  ListDate date{.month = MonthOfWord(month.word)};
  std::string_view before = upper.substr(0, month.at ? month.at - 1 : 0);
  Scanner field{upper, month.end};

  // The day stands before the month in "13. DEZ", "13-DEC-2026" and "13 DEC 2026".
  const bool joined = IsOneOf(field.Peek(), "-/") && !before.empty() && IsDigit(before.back());
  field.Skip(kSeparatorsAndDot);
  Scanner behindDay = field;
  const std::string_view first = behindDay.Digits();
  const bool dayFollows = !joined && !before.ends_with('.') && SmallNumber(first) <= 31 &&
                          (IsOneOf(behindDay.Peek(), kSeparatorsAndDot) || !behindDay.Peek());
  std::string_view beforeDay = before.substr(0, before.size() - before.ends_with('.'));
  const int dayBefore = SmallNumber(TakeLastDigits(beforeDay));
  if (dayFollows) {
    date.day = SmallNumber(first);
    field = behindDay;
    field.Skip(kSeparatorsAndDot);
  } else if (dayBefore >= 1 && dayBefore <= 31) {
    date.day = dayBefore;
    before = beforeDay;
  }
  if (const auto size = ToNumber(TakeLastDigits(before))) entry.size = *size;
  if (date.day) entry.time = ParseYearOrTime(field, date, today);
}

std::optional<DosTime> ParseNumericDate(Scanner& scanner) {
  ListDate date;
  const auto first = scanner.ReadNumber();
  const int word = MonthWordAt(scanner.text, scanner.at);
  if (word != kNoMonthWord) scanner.at += 4;
  const auto second = word != kNoMonthWord && first ? first : scanner.ReadNumber();
  if (!second) return std::nullopt;
  if (word != kNoMonthWord)
    date.month = MonthOfWord(word), date.day = *second;
  else if (*first <= 12)
    date.month = *first, date.day = *second;
  else
    date.day = *first, date.month = *second;
  const auto year = scanner.ReadNumber();
  scanner.Skip();
  const auto hour = year ? scanner.ReadNumber() : std::nullopt;
  const auto minute = hour ? ToNumber(scanner.Digits()) : std::nullopt;
  if (!minute || *minute > 99) return std::nullopt;
  date.year = FullYear(*year), date.hour = *hour, date.minute = static_cast<int>(*minute);
  if (scanner.Peek() == ':') ++scanner.at, date.second = SmallNumber(scanner.Digits());
  if (IsOneOf(scanner.Peek(), "AP") && scanner.Peek(1) == 'M') {
    date.ApplyHalfOfDay(scanner.Peek() == 'P');
    scanner.at += 2;
  }
  return date.Packed();
}

}  // namespace remote
