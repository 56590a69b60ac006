// For platform/ only: bytes that tables and settings files write as numbers.
#pragma once

#include <charconv>
#include <string>
#include <string_view>

// `mark` and so many digits stand for one byte: "%20", "\040" or "\x20".
inline std::string Unescaped(std::string_view text, std::string_view mark, std::size_t digits, int base) {
  std::string plain;
  while (!text.empty()) {
    const std::string_view code = text.substr(0, mark.size() + digits);
    const char* end = code.data() + code.size();
    unsigned byte = 0;
    if (code.size() == mark.size() + digits && code.starts_with(mark) &&
        std::from_chars(end - digits, end, byte, base).ptr == end) {
      plain += static_cast<char>(byte);
      text.remove_prefix(code.size());
    } else {
      plain += text[0];
      text.remove_prefix(1);
    }
  }
  return plain;
}
