#include "mainwin/actions/command_text.h"

#include "foundation/text/path_text.h"
#include "foundation/text/url_text.h"

std::string WithoutPasswords(std::string_view line) {
  std::string kept;
  for (const std::string_view word : Split(line, ' ')) {
    std::string text(word);
    if (text.find("://") != text.npos) StripUrlPassword(text);
    kept += (word.data() == line.data() ? "" : " ") + text;
  }
  return kept;
}

std::optional<std::string> AppendToCommandLine(std::string_view line, std::string_view word) {
  constexpr std::string_view kEndsOfWords = " \\|<>:.,-/!=\"'@";
  if (!line.empty() && kEndsOfWords.find(line.back()) == kEndsOfWords.npos) return std::nullopt;
  return std::string(line) + std::string(word) + " ";
}
