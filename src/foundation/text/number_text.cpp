#include "foundation/text/number_text.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>

#include "foundation/text_ids.h"
#include "foundation/texts.h"
#include "platform/ascii.h"
#include "platform/unicode.h"

namespace {

std::string Digits(std::uint64_t value, int base, int digits) {
  char buffer[32];
  const auto end = std::to_chars(buffer, buffer + sizeof buffer, value, base).ptr;
  std::string text(buffer, end);
  if (static_cast<int>(text.size()) < digits) text.insert(0, digits - text.size(), '0');
  for (char& c : text)
    if (c >= 'a') c -= 32;
  return text;
}

}  // namespace

std::string Int64ToStrSep(std::int64_t value) {
  std::string text = std::to_string(value);
  const std::string& separator = UserLocale().thousands;
  const std::size_t sign = value < 0;
  // Three separators at most: 1234,567,890,123.
  for (std::size_t group = 1, at = text.size(); group <= 3 && at > sign + 3; ++group) {
    at -= 3;
    text.insert(at, separator);
  }
  return text;
}

std::string FormatTransferRate(std::int64_t rate) {
  if (rate < 1000) return FormatText(text::kBytesPerSecond, rate);
  const std::int64_t tenths = std::llround(rate / 102.4);
  return FormatText(text::kKbytesPerSecond, std::to_string(tenths / 10) + "." + std::to_string(tenths % 10));
}

std::string FormatTimeLeft(std::int64_t& shown, std::int64_t seconds) {
  if (seconds <= 0 || seconds >= 0x7FFFFFFF) return {};
  std::int64_t estimate = seconds;
  if (shown != 0 && std::abs(shown - seconds) > 20) {
    const std::int64_t percent = std::abs(seconds - shown) * 100 / shown;
    if (percent > 2 && seconds > shown) {
      estimate = static_cast<std::int64_t>(shown * (1.02 + (percent - 2) * 0.001));
    } else if (percent > 2) {
      estimate = std::max(seconds, static_cast<std::int64_t>(shown * (0.98 - (percent - 2) * 0.0025)));
    }
  }
  shown = estimate;
  if (estimate < 60) return std::to_string(estimate) + " s";
  const std::int64_t minutes = (estimate + 30) / 60;
  if (minutes < 60) return std::to_string(minutes) + " m";
  return std::to_string(minutes / 60) + ":" + Digits(minutes % 60, 10, 2) + " h";
}

double SafeStrToFloat(std::string_view text) {
  std::string number(text);
  const std::string& mark = UserLocale().decimal;
  if (const std::size_t at = number.find(mark); !mark.empty() && at != std::string::npos)
    number.replace(at, mark.size(), ".");
  number.erase(0, std::min(number.find_first_not_of(' '), number.size()));
  number.erase(number.find_last_not_of(' ') + 1);
  double value = 0;
  const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), value);
  const bool whole = error == std::errc() && end == number.data() + number.size() && std::isfinite(value);
  return whole ? value : 0;
}

std::optional<int> ParseInteger(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  const bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  const bool hex = text.starts_with('$');
  if (hex) text.remove_prefix(1);
  std::uint32_t value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, hex ? 16 : 10);
  if (text.empty() || error != std::errc() || end != text.data() + text.size()) return std::nullopt;
  if (!hex && value > 0x7fffffffu + negative) return std::nullopt;
  return static_cast<int>(negative ? 0 - value : value);
}

std::uint64_t ParseOctal(std::string_view text) {
  std::uint64_t value = 0;
  for (char c : text) {
    if (c == ' ') continue;
    if (c < '0' || c > '7') break;
    value = value * 8 + (c - '0');
  }
  return value;
}

std::string IntToOctal(std::uint64_t value, int digits) {
  return Digits(value, 8, digits);
}

std::string IntToHex(std::uint64_t value, int digits) {
  return Digits(value, 16, digits);
}

int HexToByte(std::string_view text) {
  const int high = text.size() >= 2 ? HexDigit(text[0]) : -1, low = text.size() >= 2 ? HexDigit(text[1]) : -1;
  return high < 0 || low < 0 ? 0 : high * 16 + low;
}

int HexWidth64(std::uint64_t value) {
  return value >> 32 ? static_cast<int>(Digits(value, 16, 0).size()) : 0;
}
