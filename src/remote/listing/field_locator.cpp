#include "remote/listing/field_locator.h"

#include <algorithm>

#include "platform/ascii.h"
#include "remote/listing/unix_list_line.h"

namespace remote {
namespace {

constexpr auto npos = std::string_view::npos;
constexpr std::size_t kMargin = 3;  // blanks before the copy of the line

enum class Form { None, TwoPairs, Date, TimeWithSeconds, TimeOfHalfDay };

// What begins three characters before a separator: " 12:34 ", " 31-12-26 ", " 12:34:56PM" or " 12:34PM".
Form ClassifyDateForm(std::string_view copy, std::size_t separator) {
  const Scanner t{copy, separator - 3};
  const auto pair = [&](int at) {
    const char a = t.Peek(at), b = t.Peek(at + 1);
    return (IsDigit(a) && (IsDigit(b) || b == ' ')) || (a == ' ' && IsDigit(b));
  };
  const auto halfOfDay = [&](int at) { return IsOneOf(t.Peek(at), "AP") && t.Peek(at + 1) == 'M'; };
  if (t.Peek() != ' ' || !pair(1) || !pair(4)) return Form::None;
  if (t.Peek(6) == ' ') return Form::TwoPairs;
  if (halfOfDay(6)) return Form::TimeOfHalfDay;
  if (!pair(7)) return Form::None;
  if (t.Peek(6) == ':' && halfOfDay(9)) return Form::TimeWithSeconds;
  Scanner year{copy, t.at + 9};
  return t.Peek(6) == t.Peek(3) && year.Digits().size() <= 2 && year.Peek() == ' ' ? Form::Date : Form::None;
}

// So that the digits of a date are not taken for the size.
void Blank(std::string& copy, std::size_t from, std::size_t to) {
  std::fill(copy.begin() + from, copy.begin() + std::min(to, copy.size()), ' ');
}

std::size_t TakeMonthWordDate(std::string& copy) {
  int best = kNoMonthWord;
  Columns date{npos, 0};
  for (std::size_t at = 0; at < copy.size(); ++at) {
    const int word = MonthWordAt(copy, at);
    Scanner scanner{copy, at + 4};
    if (word >= best || !IsOneOf(scanner.Peek(-1), " -/")) continue;
    scanner.Skip();
    if (scanner.Digits().empty()) continue;
    scanner.Skip();
    scanner.Skip("0123456789:");
    best = word;
    date = {at, scanner.at};
  }
  if (date.from != npos) Blank(copy, date.from, date.to);
  return date.from;
}

// Returns where its first digit stands.
std::size_t TakeNumeric(std::string& copy, std::string_view separators, std::initializer_list<Form> forms) {
  for (const char separator : separators) {
    for (std::size_t at = copy.find(separator); at != npos; at = copy.find(separator, at + 1)) {
      if (!std::ranges::count(forms, ClassifyDateForm(copy, at))) continue;
      const std::size_t first = copy.find_first_not_of(' ', at - 3);
      Blank(copy, first, copy.find(' ', at + 2));
      return first;
    }
  }
  return npos;
}

// The largest number that stands alone; one that could be a year only when there is no other.
std::uint64_t LargestNumber(std::string_view copy, int nextYear) {
  std::uint64_t size = kUnknownSize, rank = 0;
  Scanner scanner{copy};
  for (std::string_view word; !(word = scanner.Word()).empty();) {
    std::string digits(word);
    std::erase_if(digits, [](char c) { return IsOneOf(c, ",'"); });
    const auto value = IsDigit(word[0]) ? ToNumber(digits) : std::nullopt;
    if (!value) continue;
    const std::uint64_t own = *value >= 1980 && *value <= std::uint64_t(nextYear) ? 0 : *value;
    if (size == kUnknownSize || own > rank) size = *value, rank = own;
  }
  return size;
}

bool SaysDirectory(std::string_view copy) {
  const std::size_t at = copy.find("DIR");
  return at != npos && !IsLetter(copy[at - 1]) && !IsLetter(copy[at + 3]);
}

}  // namespace

ListEntry LocateListFields(const ListLine& line, const TDosTimeRec& today) {
  const Columns name = LastWordName(line.Text());
  const std::string_view fields = line.Upper().substr(0, name.from);
  std::string copy = std::string(kMargin, ' ').append(fields) + ' ';
  ListEntry entry;
  std::size_t date = TakeMonthWordDate(copy);
  if (date != npos) {
    // With the day before it, if that is where it stands.
    const std::size_t month = date - kMargin;
    const std::size_t from = month > 0 && fields[month - 1] != ' ' ? fields.rfind(' ', month) + 1 : month;
    ParseUnixDateSize(fields.substr(from), today, entry);
    Blank(copy, from + kMargin, date);
  } else {
    date = TakeNumeric(copy, "-./", {Form::TwoPairs, Form::Date});
    TakeNumeric(copy, ":", {Form::TwoPairs, Form::TimeWithSeconds, Form::TimeOfHalfDay});
    Scanner scanner{fields, date == npos ? 0 : date - kMargin};
    entry.time = ParseNumericDate(scanner).value_or(kUnknownDate);
  }
  entry.size = date == npos ? kUnknownSize : LargestNumber(copy, today.Year + 1);
  entry.name = line.Bytes(name.from, TrimmedEnd(line.Text()).size());
  if (SaysDirectory(copy)) entry.attr = attr::kFolder, entry.size = 0;
  return entry;
}

}  // namespace remote
