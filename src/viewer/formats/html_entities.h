// Character references of HTML, and the attributes of tags, which may hold them.
#pragma once

#include <string>
#include <string_view>

namespace viewer {

// Decodes the reference that begins with the "&" at `at` into that code page, and moves `at` behind it. In an
// attribute a name without ";" is no reference when the text goes on like a word: "?a=1&copy=2".
std::string DecodeHtmlEntity(std::string_view text, std::size_t& at, int codePage, bool inAttribute = false);

// `tag` is what stands between "<" and ">". "" when it has no such attribute.
std::string GetTagAttribute(std::string_view tag, std::string_view name, int codePage);

inline bool IsHtmlSpace(char c) {
  return c == ' ' || c == '\t' || c == '\n' || c == '\r';
}

}  // namespace viewer
