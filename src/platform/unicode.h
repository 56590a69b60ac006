// All that needs tables of characters (order, case, code pages, host names), by ICU.
#pragma once

#include <optional>
#include <string>
#include <string_view>

// Bytes whose order is the order of names for the user's locale. Make one per name, then compare the keys.
std::string SortKey(std::string_view name);
// For comparing names without regard to case. Each character becomes one character, so positions stay; mapped
// characters (platform/paths.h) become those that a user types.
std::string FoldCase(std::string_view name);
std::string Lower(std::string_view name);
std::string Upper(std::string_view name);
char32_t FoldCase(char32_t character);
std::string Decomposed(std::string_view name);  // accents apart from their letters, as Macs store names
std::string Composed(std::string_view name);  // the usual spelling: one character for a letter and its accent
bool IsWordCharacter(char32_t character);     // letters, digits and "_"
bool LooksLikeDot(char32_t character);        // also a full stop of another script

bool IsUtf8(std::string_view bytes);
std::string Decode(std::string_view bytes,
                   int codePage);  // 437, 850, 1252 ..., 65001, 1200 (UTF-16 LE), 1201 (BE)
std::string Encode(std::string_view text, int codePage, bool* lossy = nullptr);
// UTF-8 when valid, else in the code page; 0 stands for that of the user's language.
std::string TextFromFile(std::string_view bytes, int codePage = 0);
int CodePageNamed(std::string_view charset);  // as web pages name it: "Shift_JIS"; 0 for an unknown one

// The code pages of a language: `ansi` for texts from Windows, `oem` for those from DOS and in old archives.
constexpr int kWesternCodePage = 1252;
struct CodePages {
  int ansi = kWesternCodePage, oem = 850;
  bool operator==(const CodePages&) const = default;
};
CodePages CodePagesOf(std::string_view locale);  // "ru_RU.UTF-8"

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
  CodePages codePages = {};
};
const Locale& UserLocale();  // read once at start
void SetLocaleForTests(const Locale& locale);
