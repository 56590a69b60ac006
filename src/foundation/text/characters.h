// A text as its whole characters and back, for rules that count positions. Bytes that form no UTF-8 survive.
#pragma once

#include <string>
#include <string_view>

#include "platform/unicode.h"

inline std::u32string CharactersOf(std::string_view text) {
  std::u32string characters;
  for (std::size_t at = 0; at < text.size();) characters += NextCharacter(text, at);
  return characters;
}

inline std::string BytesOf(std::u32string_view characters) {
  std::string text;
  for (const char32_t character : characters) AppendCharacter(text, character);
  return text;
}
