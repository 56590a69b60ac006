#include "remote/listing/list_parsers.h"

#include <algorithm>

#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/files/entry.h"
#include "remote/listing/field_locator.h"
#include "remote/listing/list_fields.h"
#include "remote/listing/list_templates.h"
#include "remote/listing/unix_list_line.h"

namespace remote {
namespace {

constexpr auto npos = std::string_view::npos;

std::uint64_t Times(std::optional<std::uint64_t> count, std::uint64_t unit) {
  return count && *count < INT64_MAX / unit ? *count * unit : kUnknownSize;
}

ListEntry AsFolder(ListEntry entry, bool folder) {
  if (folder) entry.attr |= attr::kFolder, entry.size = 0;
  return entry;
}

// FILE.TXT;3   12/16   13-DEC-2026 12:34:56 [GROUP,OWNER] (RWED,RWED,RE,)
ListEntry ParseVmsListLine(const ListLine& line) {
  const std::string_view text = line.Upper();
  const std::size_t semicolon = text.find(';');
  if (text.starts_with(' ') || semicolon == npos) return {};
  Scanner scanner{text, semicolon + 1};
  scanner.Digits();
  const std::size_t start = text.substr(0, semicolon).find(']') + 1;
  const bool folder = text.substr(start, semicolon - start).ends_with(".DIR");
  ListEntry entry{.name = line.Bytes(start, folder ? semicolon - 4 : scanner.at)};
  scanner.Skip(" \t");
  if (const auto blocks = scanner.ReadNumber64()) {
    entry.size = Times(blocks, 512);
    if (scanner.ender == '/') scanner.Digits();
    scanner.Skip(" \t");
    entry.time = ParseNumericDate(scanner).value_or(kUnknownDate);
  }
  return AsFolder(entry, folder);
}

// "Dec 13 2026 12:34" or "Dec 13 12:34:56 26"
DosTime ParseDosColumnsDate(std::string_view upper) {
  int word = kNoMonthWord;
  Scanner scanner{upper};
  for (std::size_t at = 0; at < upper.size(); ++at)
    if (const int here = MonthWordAt(upper, at); here < word) word = here, scanner.at = at + 4;
  if (word == kNoMonthWord) return kUnknownDate;
  std::vector<int> numbers;
  for (std::optional<int> number; scanner.Skip(), number = scanner.ReadNumber();) numbers.push_back(*number);
  if (numbers.size() < 4) return kUnknownDate;
  if (numbers[1] < 1980) {
    numbers.resize(std::min<std::size_t>(numbers.size(), 5));
    std::rotate(numbers.begin() + 1, numbers.end() - 1, numbers.end());
  }
  numbers.resize(5);
  return ListDate{FullYear(numbers[1]), MonthOfWord(word), numbers[0], numbers[2], numbers[3], numbers[4]}
      .Packed();
}

// <DIR>          SUBDIR          Dec 13 2026 12:34
ListEntry ParseDosListLine(const ListLine& line) {
  const std::string_view head = line.Text().substr(0, 30);
  const Columns name = LastWordName(head);
  ListEntry entry{.name = line.Bytes(name.from, name.to),
                  .size = ToNumber(Scanner{head}.Word()).value_or(kUnknownSize)};
  if (line.Text().size() > 31) entry.time = ParseDosColumnsDate(line.Upper().substr(31));
  return AsFolder(entry, head.starts_with("<dir>") || head.starts_with("<DIR>"));
}

// 12-31-26  10:00AM       <DIR>          SUBDIR
ListEntry ParseNtListLine(const ListLine& line) {
  Scanner scanner{line.Upper()};
  const auto time = ParseNumericDate(scanner);
  if (!time) return {};
  ListEntry entry{.time = *time};
  scanner.Skip();
  const bool folder = scanner.Rest().starts_with("<DIR>");
  if (folder)
    scanner.at += 5;
  else
    entry.size = scanner.ReadNumber64().value_or(kUnknownSize);
  scanner.Skip();
  entry.name = line.Bytes(scanner.at, TrimmedEnd(line.Text()).size());
  return AsFolder(entry, folder);
}

ListEntry ParseNameOnlyListLine(const ListLine& line) {
  const bool folder = line.Text().ends_with('/') || line.Text().ends_with('\\');
  return AsFolder({.name = line.Bytes(0, line.Text().size() - folder)}, folder);
}

ListEntry ParseNameDirListLine(const ListLine& line) {
  return AsFolder({.name = line.Bytes(0, line.Text().find(' '))}, Contains(line.Text(), "<DIR>"));
}

//    12 :CAT:$USER.NAME
ListEntry ParseBs2000ListLine(const ListLine& line) {
  constexpr DosTime kNeverDated = 0xFFFFFFFE;
  Scanner scanner{line.Text()};
  scanner.Skip();
  const auto pages = scanner.ReadNumber64();
  std::size_t at = scanner.at;
  for (const char mark : {':', ':', '.'})
    if (!pages || (at = line.Text().find(mark, at) + 1) == 0) return {};
  return {.name = line.Bytes(at, TrimmedEnd(line.Text()).size()),
          .size = Times(pages, 2048),
          .time = kNeverDated};
}

// 0.0   26/12/31 1000 d-ewrewr   1A   2048 NAME
ListEntry ParseSectorListLine(const ListLine& line) {
  const std::string_view text = TrimmedEnd(line.Upper());
  const std::size_t blank = text.rfind(' ');
  if (blank == npos) return {};
  Scanner scanner{text};
  scanner.Word();
  int numbers[4];
  for (int& number : numbers) {
    scanner.Skip();
    if ((number = scanner.ReadNumber().value_or(-1)) < 0) return {};
  }
  scanner.Skip();
  const ListDate date{FullYear(numbers[0]), numbers[1], numbers[2], numbers[3] / 100, numbers[3] % 100};
  const std::uint64_t size = ToNumber(StrAfterLast(TrimmedEnd(text.substr(0, blank)), ' ')).value_or(0);
  return AsFolder({.name = line.Bytes(blank + 1, text.size()), .size = size, .time = date.Packed()},
                  scanner.Peek() == 'D');
}

ListEntry ParseAutoListLine(const ListLine& line, ServerType& type, const TDosTimeRec& today) {
  if (line.Upper().starts_with("TOTAL")) return {};
  if (type != ServerType::Os400) {
    if (FindUnixModeString(line.Text()))
      return type = ServerType::Unix, ParseUnixListLine(line, false, today);
    const std::size_t semicolon = line.Text().find(';');
    if (semicolon != npos && Scanner{line.Text(), semicolon + 1}.ReadNumber() > 0)
      return type = ServerType::Vms, ParseVmsListLine(line);
    if (ListEntry entry = ParseDosListLine(line); entry.size != kUnknownSize && HasDate(entry.time))
      return type = ServerType::Dos, entry;
  }
  ListEntry entry = LocateListFields(line, today);
  const bool member = type == ServerType::Os400 && Contains(line.Text(), "*MEM");
  return HasDate(entry.time) || member ? entry : ListEntry();
}

bool IsSectorListHeader(std::string_view line) {
  return Contains(line, "Bytecount") && Contains(line, "Owner") && Contains(line, "Last modified") &&
         Contains(line, "Sector");
}

bool ParseByTemplates(const std::vector<std::string_view>& lines, const std::vector<std::string>& templates,
                      const TDosTimeRec& today, std::vector<ListEntry>& entries) {
  bool exact = true;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    TemplateFit fit = BestTemplateFit(lines[i], i + 1 < lines.size() ? lines[i + 1] : "", templates, today);
    entries.push_back(fit.Fits() ? std::move(fit.entry) : ListEntry{.unreadLine = std::string(lines[i])});
    if (!fit.Fits()) continue;
    exact &= !fit.approximateSize;
    i += fit.twoLines;
  }
  return exact;
}

// Blanks round a name belong to it, unless the server fills all lines up with them.
void DropPadding(std::vector<ListEntry>& entries, bool equallyLong) {
  std::size_t before = std::string::npos;
  bool behind = true;
  for (const ListEntry& entry : entries) {
    if (entry.name.empty()) continue;
    before = std::min(before, entry.name.find_first_not_of(' '));
    behind &= entry.name.ends_with(' ');
  }
  for (ListEntry& entry : entries) {
    if (equallyLong || behind) entry.name.resize(TrimmedEnd(entry.name).size());
    if (before != std::string::npos) entry.name.erase(0, before);
  }
}

}  // namespace

ServerType DetectServerType(std::string_view systReply) {
  constexpr std::pair<std::string_view, ServerType> kWords[] = {{"unix", ServerType::Unix},
                                                                {"clix", ServerType::Unix},
                                                                {"ultrix", ServerType::Unix},
                                                                {"mvs", ServerType::Mvs},
                                                                {"qvt", ServerType::Qvt},
                                                                {"ncsa", ServerType::Ncsa},
                                                                {"chameleon", ServerType::Chameleon},
                                                                {"msdos", ServerType::Dos},
                                                                {"windows_nt", ServerType::WindowsNt},
                                                                {"os/400", ServerType::Os400},
                                                                {"bs-2000", ServerType::Bs2000}};
  const std::string lower = LowerAscii(systReply);
  for (const auto& [word, type] : kWords)
    if (Contains(lower, word)) return type;
  return Contains(systReply, "VMS") ? ServerType::Vms : ServerType::Automatic;
}

ListEntry ParseFtpListLine(std::string_view bytes, ServerType& type, const TDosTimeRec& today) {
  const ListLine line(bytes);
  const auto isUnix = [&] { return FindUnixModeString(line.Text()).has_value(); };
  if (type == ServerType::Dos && isUnix()) type = ServerType::Unix;
  switch (type) {
    case ServerType::Unix:
    case ServerType::UnixLongTime:
      return ParseUnixListLine(line, type == ServerType::UnixLongTime, today);
    case ServerType::Vms:
      return ParseVmsListLine(line);
    case ServerType::Dos:
      return ParseDosListLine(line);
    case ServerType::Qvt:
      return ParseNameOnlyListLine(line);
    case ServerType::Ncsa:
    case ServerType::Chameleon:
      return ParseNameDirListLine(line);
    case ServerType::WindowsNt:
      if (ListEntry entry = ParseNtListLine(line); !entry.name.empty()) return entry;
      return ParseUnixListLine(line, false, today);
    case ServerType::Bs2000:
      return isUnix() ? ParseUnixListLine(line, false, today) : ParseBs2000ListLine(line);
    case ServerType::SectorList:
      return ParseSectorListLine(line);
    default:
      return ParseAutoListLine(line, type, today);
  }
}

std::vector<std::string_view> ListingLines(std::string_view raw) {
  std::vector<std::string_view> lines;
  for (const char *at = raw.data(), *end = at + raw.size(); at < end;) {
    const char* stop = std::find_if(at, end, [](char c) { return c == '\r' || c == '\n'; });
    if (stop > at) lines.emplace_back(at, stop);
    at = stop + (stop < end);
  }
  return lines;
}

bool ParseFtpListing(std::string_view raw, ServerType& type, const std::vector<std::string>& templates,
                     const TDosTimeRec& today, std::vector<ListEntry>& entries) {
  const std::vector<std::string_view> lines = ListingLines(raw);
  entries.reserve(lines.size());
  if (!templates.empty()) return ParseByTemplates(lines, templates, today, entries);
  bool afterHeader = false;
  std::size_t shortest = std::string::npos, longest = 0;  // line with an entry
  for (std::size_t i = 0; i < lines.size(); ++i) {
    std::string_view line = lines[i];
    if (type == ServerType::Automatic) {
      const bool header = IsSectorListHeader(line), rule = afterHeader && Contains(line, "-----------");
      afterHeader |= header;
      if (rule) type = ServerType::SectorList;
      if (header || rule) continue;
    }
    std::string joined;  // VMS puts what follows a long name on a line of its own
    if (type == ServerType::Vms && i + 1 < lines.size() && lines[i + 1].starts_with(' '))
      line = joined = std::string(line).append(lines[++i]);
    entries.push_back(ParseFtpListLine(line, type, today));
    if (entries.back().name.empty()) {
      entries.back().unreadLine = line;
    } else {
      shortest = std::min(shortest, line.size());
      longest = std::max(longest, line.size());
    }
  }
  DropPadding(entries, shortest == longest);
  return type != ServerType::Vms && type != ServerType::Bs2000;  // they count blocks
}

}  // namespace remote
