// What all listing formats are made of: columns, numbers, modes, month words and dates.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "remote/listing/list_entry.h"

namespace remote {

// A line with one char for each of its characters, so that positions are columns. The line is UTF-8 when it
// is valid, else each byte is a character. Characters beyond Latin-1 stand as one and the same sign.
class ListLine {
 public:
  explicit ListLine(std::string_view bytes);
  std::string_view Text() const { return text_; }
  std::string_view Upper() const { return upper_; }
  std::string Bytes(std::size_t from, std::size_t to = std::string_view::npos) const;  // the line's own

 private:
  std::string_view bytes_;
  std::string text_, upper_;
  std::vector<std::size_t> offsets_;  // empty when they equal the columns
};

// A position in a text. Behind the end it sees zeros.
struct Scanner {
  std::string_view text;
  std::size_t at = 0;
  char ender = 0;  // the character that ended the last number

  char Peek(std::ptrdiff_t ahead = 0) const { return at + ahead < text.size() ? text[at + ahead] : 0; }
  std::string_view Rest() const { return text.substr(std::min(at, text.size())); }
  void Skip(std::string_view these = " ", std::size_t most = std::string_view::npos);
  std::string_view Digits();
  std::string_view Word();  // after blanks, up to the next one
  // Digits that no letter follows. Moves over them and one more character, or not at all.
  std::optional<std::uint64_t> ReadNumber64();
  std::optional<int> ReadNumber();
  bool EndedAsHour() const;  // by ":", or by "." before a digit
};

bool IsOneOf(char c, std::string_view these);
bool Contains(std::string_view text, std::string_view part);
std::optional<std::uint64_t> ToNumber(std::string_view digits);  // all of the text; below 2^63
std::optional<double> ToFraction(std::string_view text);         // digits with at most one "."
std::string_view TrimmedEnd(std::string_view text);

// Month words are numbered in the order in which they are preferred.
constexpr int kNoMonthWord = 99;
int MonthWordAt(std::string_view upper, std::size_t at);
inline int MonthOfWord(int word) {
  return word % 12 + 1;
}

std::optional<std::uint16_t> ParseModeBits(std::string_view nine);
bool IsBracketRights(std::string_view text);
bool LinkTargetLooksLikeFile(std::string_view target);

struct ListDate {
  int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
  bool dateOnly = false;
  DosTime Packed() const;  // kUnknownDate for what is no date
  void TakeYearFrom(const TDosTimeRec& today);
  void ApplyHalfOfDay(bool pm);
};
int FullYear(int year);  // 00 to 79 lie in this century

// Date and size from the text before a Unix name, in capitals.
void ParseUnixDateSize(std::string_view upper, const TDosTimeRec& today, ListEntry& entry);
// From `year` on: "2001", "2001 12:34 PM", "12:34" or "12:34:56 2001".
DosTime ParseYearOrTime(Scanner year, ListDate date, const TDosTimeRec& today);
// "12-31-26 10:00AM" or "13-DEC-2026 12:34:56", in capitals. Nothing where the text has another form.
std::optional<DosTime> ParseNumericDate(Scanner& scanner);

}  // namespace remote
