// The orders of names, by keys: comparing two keys byte by byte compares the names. A list makes one key for
// each name and sorts by them, which is far quicker than comparing names by the locale's rules.
#pragma once

#include <string>
#include <string_view>

enum class NameOrder {  // 0 to 2 are the values of the setting sortUpper
  Locale,               // as the user's language has it, ignoring case
  Upper,                // by the codes of upper-case characters; names that differ only in case are equal
  Natural,              // the same, but runs of digits count as numbers: file9 before file10
  Parts,                // names of several parts with byte 31 between them, each in locale order
};
std::string NameKey(std::string_view name, NameOrder order = NameOrder::Locale);
int CompareNames(std::string_view a, std::string_view b, NameOrder order = NameOrder::Locale);  // -1, 0, 1

// Ignoring case in all languages: search as you type, and look-ups that may fall back on another spelling.
bool SameFolded(std::string_view a, std::string_view b);
std::size_t FindFolded(std::string_view text, std::string_view part);  // position in `text`, or npos
