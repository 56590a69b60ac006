#include "remote/listing/unix_list_line.h"

#include <algorithm>

#include "platform/ascii.h"

namespace remote {
namespace {

constexpr auto npos = std::string_view::npos;
constexpr std::string_view kSeparators = "\t ,-";

// From the year-or-time field to the name, and to the blanks with which that may begin.
std::optional<std::size_t> NameBehindDate(Scanner scanner, bool longTime) {
  if (!scanner.ReadNumber()) return std::nullopt;
  if (scanner.EndedAsHour()) {
    if (!scanner.ReadNumber()) return std::nullopt;
    if (scanner.ender == ':' && scanner.ReadNumber() && longTime) scanner.ReadNumber();
  } else {
    // A time behind the year belongs to the date.
    Scanner time = scanner;
    time.Skip();
    if (time.ReadNumber().value_or(99) <= 24 && time.EndedAsHour() && time.ReadNumber().value_or(99) <= 59 &&
        IsOneOf(time.ender, " \t")) {
      if (time.Rest().starts_with("am ") || time.Rest().starts_with("pm ")) time.at += 3;
      scanner = time;
    }
  }
  return scanner.at;
}

// Size, month word, day, year or time. Returns where the name begins.
std::optional<std::size_t> ReadCommonForm(const ListLine& line, std::size_t end, bool longTime,
                                          const TDosTimeRec& today, ListEntry& entry) {
  Scanner scanner{line.Upper().substr(0, end)};
  for (std::string_view before, word; !(word = scanner.Word()).empty(); before = word) {
    const int month = word.size() == 3 ? MonthWordAt(word, 0) : kNoMonthWord;
    if (month == kNoMonthWord || !ToNumber(before)) continue;
    Scanner field = scanner;
    const std::uint64_t day = ToNumber(field.Word()).value_or(0);
    const bool yearOnly = field.Rest().starts_with("  ");  // where "ls" has five columns for a year or a time
    field.Skip();
    const std::string_view yearOrTime = Scanner(field).Word();
    if (day < 1 || day > 31 ||
        (yearOrTime.find(':') == npos && (yearOrTime.size() != 4 || !ToNumber(yearOrTime))))
      continue;
    auto name = NameBehindDate({line.Text().substr(0, end), field.at}, longTime);
    if (!name) continue;
    if (yearOnly && yearOrTime.size() == 4) name = field.at + yearOrTime.size() + 1;
    field.text = field.text.substr(0, *name);
    entry.size = *ToNumber(before);
    entry.time = ParseYearOrTime(field, {.month = MonthOfWord(month), .day = static_cast<int>(day)}, today);
    return name;
  }
  return std::nullopt;
}

// The year-or-time field behind the first month word in any of the other forms.
std::optional<std::size_t> FindLooseDate(std::string_view upper) {
  for (std::size_t at = 1; at < upper.size(); ++at) {
    if (!IsOneOf(upper[at - 1], kSeparators) || MonthWordAt(upper, at) == kNoMonthWord) continue;
    Scanner scanner{upper, at + 3};
    scanner.at += !IsOneOf(scanner.Peek(), kSeparators);  // "SEPT"
    if (!IsOneOf(scanner.Peek(), kSeparators)) continue;
    const bool dayBefore = at > 1 && upper[at - 2] == '.';
    const bool joined = scanner.Peek() == '-' && at > 1 && IsDigit(upper[at - 2]);
    scanner.Skip(kSeparators, 3);
    if (!IsDigit(scanner.Peek())) continue;
    Scanner behindDay = scanner;
    const auto day = behindDay.ReadNumber();
    if (dayBefore || joined || (day && (*day > 31 || behindDay.ender == ':'))) return scanner.at;
    behindDay.Skip();
    if (day) return behindDay.at;
  }
  return std::nullopt;
}

}  // namespace

std::optional<ModeString> FindUnixModeString(std::string_view text) {
  if (text.find_first_not_of(" -") == npos) return std::nullopt;
  for (std::size_t at = 0; at <= 10 && at + 10 <= text.size(); ++at) {
    if (!IsOneOf(LowerAscii(text[at]), "-dlfbcp|")) continue;
    if (const auto mode = ParseModeBits(text.substr(at + 1))) return ModeString{at, *mode};
    if (IsBracketRights(text.substr(at + 1))) return ModeString{at, 0};
  }
  return std::nullopt;
}

Columns LastWordName(std::string_view text) {
  text = TrimmedEnd(text);
  const std::string_view before = TrimmedEnd(text.substr(0, text.rfind(' ') + 1));
  if (before.size() > 2 && before.ends_with("->")) text = TrimmedEnd(before.substr(0, before.size() - 2));
  return {text.rfind(' ') + 1, text.size()};
}

ListEntry ParseUnixListLine(const ListLine& line, bool longTime, const TDosTimeRec& today) {
  const std::string_view text = TrimmedEnd(line.Text());
  const auto modeString = line.Upper().starts_with("TOTAL") ? std::nullopt : FindUnixModeString(line.Text());
  if (!modeString) return {};
  ListEntry entry{.mode = modeString->mode};
  const char type = line.Text()[modeString->at];

  std::optional<std::size_t> start = ReadCommonForm(line, text.size(), longTime, today, entry);
  const bool common = start.has_value();
  if (!common)
    if (const auto field = FindLooseDate(line.Upper().substr(0, text.size())))
      start = NameBehindDate({text, *field}, longTime);
  if (!common && start) start = std::min(text.find_first_not_of(' ', *start), text.size());
  Columns name = start         ? Columns{*start, common ? line.Text().size() : text.size()}
                         : type == 'l' ? LastWordName(text)
                               : Columns{text.rfind(' ') + 1, text.size()};
  if (!common) ParseUnixDateSize(line.Upper().substr(0, name.from), today, entry);

  bool folder = type == 'd';
  if (type == 'l') {
    const std::size_t arrow = text.find(" ->", name.from);
    name.to = std::min(name.to, arrow);
    const bool toFile = arrow != npos && LinkTargetLooksLikeFile(text.substr(arrow));
    folder = !toFile && text.substr(name.from, name.to - name.from).find('.') == npos;
    entry.attr = kRemoteLink;
  } else if (type != 'f' && type != '-') {
    folder |= line.Upper().substr(0, name.from).find("<DIR>") != npos;
  }
  if (folder) entry.attr |= attr::kFolder;
  if (entry.attr) entry.size = 0;
  entry.name = line.Bytes(name.from, name.to);
  return entry;
}

}  // namespace remote
