// Bytes that URIs, system tables and settings files write as numbers.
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

// A host path as URIs and the trash write it.
inline std::string PercentEncoded(std::string_view path) {
  constexpr std::string_view kDigits = "0123456789ABCDEF", kPlain = "/-_.~";
  std::string text;
  for (const char c : path) {
    const auto byte = static_cast<unsigned char>(c);
    const bool letter = (byte | 0x20) >= 'a' && (byte | 0x20) <= 'z';
    if (letter || (c >= '0' && c <= '9') || kPlain.find(c) != kPlain.npos)
      text += c;
    else
      text += {'%', kDigits[byte >> 4], kDigits[byte & 15]};
  }
  return text;
}
