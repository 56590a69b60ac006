#include "foundation/text/short_text.h"

#include <algorithm>

namespace {
constexpr auto npos = std::string_view::npos;
}

std::string_view StrAfterLast(std::string_view text, char c) {
  return text.substr(text.rfind(c) + 1);
}

std::string AddQuotes(std::string_view text) {
  return '"' + std::string(text) + '"';
}

std::string RemoveQuotes(std::string_view text) {
  if (!text.starts_with('"')) return std::string(text);
  std::string result(text.substr(1));
  if (const std::size_t end = result.find('"'); end != npos) result.erase(end, 1);
  return result;
}

std::string RemoveAmpersand(std::string_view caption) {
  std::string result(caption);
  if (const std::size_t mark = result.find('&'); mark != npos) result.erase(mark, 1);
  return result;
}

std::string_view TrimRightSpaces(std::string_view text) {
  while (text.size() > 1 && text.back() == ' ') text.remove_suffix(1);
  return text;
}

std::string ReplaceChar(std::string_view text, char from, std::string_view to) {
  std::string result;
  result.reserve(text.size());
  for (char c : text) {
    if (c == from) {
      result += to;
    } else {
      result += c;
    }
  }
  return result;
}

std::vector<std::string_view> Split(std::string_view text, char separator) {
  std::vector<std::string_view> pieces;
  for (std::size_t end; (end = text.find(separator)) != npos; text.remove_prefix(end + 1))
    pieces.push_back(text.substr(0, end));
  pieces.push_back(text);
  return pieces;
}

std::string UnescapeText(std::string_view text) {
  std::string result;
  for (std::size_t at = 0; at < text.size(); ++at) {
    const char next = text[at] == '\\' && at + 1 < text.size() ? text[at + 1] : '\0';
    if (next == '\\') {
      result += '\\';
    } else if (next == 'n') {
      result += "\r\n";
    } else if (next == 't') {
      result += '\t';
    } else {
      result += text[at];
      continue;
    }
    ++at;
  }
  return result;
}

bool IsBinaryBuf(std::string_view bytes) {
  return std::any_of(bytes.begin(), bytes.end(), [](unsigned char byte) { return byte < 7; });
}
