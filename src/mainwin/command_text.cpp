#include "mainwin/command_text.h"

std::optional<std::string> AppendToCommandLine(std::string_view line, std::string_view word) {
  constexpr std::string_view kEndsOfWords = " \\|<>:.,-/!=\"'@";
  if (!line.empty() && kEndsOfWords.find(line.back()) == kEndsOfWords.npos) return std::nullopt;
  return std::string(line) + std::string(word) + " ";
}
