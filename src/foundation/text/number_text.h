// Numbers as people and file formats write them.
#pragma once

#include <charconv>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

std::string Int64ToStrSep(std::int64_t value);                // with the user's thousands separators
std::string FormatTransferRate(std::int64_t bytesPerSecond);  // 999 bytes/s, 1.5 kbytes/s
// 45 s, 3 m, 1:05 h; "" for an estimate that says nothing. `shown` is what was shown last, 0 at first: the
// text moves towards a new estimate in place of jumping.
std::string FormatTimeLeft(std::int64_t& shown, std::int64_t seconds);

double SafeStrToFloat(std::string_view text);  // 0 when it is no number; takes "." and the user's own mark
// All of the text as a number: no blanks, no "+", and none that the type cannot hold.
template <class Number>
std::optional<Number> WholeNumber(std::string_view text, int base = 10) {
  Number number;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, base);
  return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}
// The whole text as a number, as command numbers are written: blanks before it, a sign, digits or "$" with
// hexadecimal ones.
std::optional<int> ParseInteger(std::string_view text);
std::uint64_t ParseOctal(std::string_view text);  // blanks are skipped, other characters end it
std::string IntToOctal(std::uint64_t value, int digits);
std::string IntToHex(std::uint64_t value, int digits);  // upper case
int HexToByte(std::string_view text);                   // its first two characters; 0 when they are not hex
int HexWidth64(std::uint64_t value);                    // 0 up to 32 bits, else the digits it needs
