#include "mainwin/actions/command_words.h"

#include <algorithm>

#include "platform/ascii.h"

std::size_t QuotedLength(std::string_view text) {
  if (text.empty() || (text[0] != '"' && text[0] != '\'')) return 0;
  const std::size_t close = text.find(text[0], 1);
  return close == text.npos ? 0 : close + 1;
}

Words SplitLine(std::string_view line) {
  const std::size_t quoted = QuotedLength(line);
  const std::size_t end = quoted > 0 ? quoted : std::min(line.find(' '), line.size());
  return {line.substr(0, end), Trimmed(line.substr(end))};
}

std::string Unquoted(std::string_view word) {
  const bool quoted = QuotedLength(word) == word.size() && word.size() > 1;
  return std::string(quoted ? word.substr(1, word.size() - 2) : word);
}

bool IsInterpreterWord(std::string_view word) {
  constexpr const char* kWords[] = {"copy", "type", "date", "dir", "ren", "del"};
  return std::ranges::any_of(kWords, [&](const char* each) { return SameNoCase(each, word); });
}
