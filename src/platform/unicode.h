// Everything that needs tables of characters: order, case, code pages, host names.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Bytes whose order is the order of names for the user's locale. Make one per name, then compare the keys.
std::string SortKey(std::string_view name);
// For comparing while ignoring case: one character to one character; mapped characters (paths.h) become the
// typed ones.
std::string FoldCase(std::string_view name);
std::string Lower(std::string_view name);
std::string Upper(std::string_view name);
char32_t FoldCase(char32_t character);
std::string Decomposed(std::string_view name);  // accents apart from their letters, as Macs store names
std::string Composed(std::string_view name);  // the usual spelling: one character for a letter and its accent
bool IsWordCharacter(char32_t character);     // letters, digits and "_"

bool IsUtf8(std::string_view bytes);
std::string Decode(std::string_view bytes,
                   int codePage);  // 437, 850, 1252 ..., 65001, 1200 (UTF-16 LE), 1201 (BE)
std::string Encode(std::string_view text, int codePage, bool* lossy = nullptr);
std::string TextFromFile(std::string_view bytes,
                         int codePage = 1252);  // UTF-8 when valid, else the code page

std::optional<std::string> HostToAscii(std::string_view host);

// The whole character at `position`, which moves behind it. Bytes that form no UTF-8 count as one each
// (U+DC80..).
char32_t NextCharacter(std::string_view text, std::size_t& position);
void AppendCharacter(std::string& text, char32_t character);
std::size_t CharacterCount(std::string_view text);
std::string_view FirstCharacters(std::string_view text, std::size_t count);

enum class DateOrder { MonthDayYear, DayMonthYear, YearMonthDay };
struct Locale {
  std::string thousands, decimal, dateSeparator, timeSeparator;
  DateOrder dateOrder = DateOrder::YearMonthDay;
  bool inches = false;
};
const Locale& UserLocale();  // read once at start
void SetLocaleForTests(const Locale& locale);
