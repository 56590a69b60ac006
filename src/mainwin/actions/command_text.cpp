#include "mainwin/actions/command_text.h"

#include <algorithm>

#include "foundation/text/url_text.h"

std::string WithoutPasswords(std::string_view line) {
  constexpr std::string_view kScheme = "://";
  const auto wordAt = [&](std::size_t scheme) {
    return scheme == line.npos ? line.size() : line.substr(0, scheme).rfind(' ') + 1;
  };
  std::string kept;
  for (std::size_t scheme; (scheme = line.find(kScheme)) != line.npos;) {
    kept += line.substr(0, wordAt(scheme));
    const std::size_t next = wordAt(line.find(kScheme, line.find(' ', scheme)));
    std::string url(line.substr(wordAt(scheme), next - wordAt(scheme)));
    // A password may hold blanks. What follows the first one behind the host is no part of the URL.
    const std::size_t end = std::min(url.find(' ', url.size() - SplitUrl(url).path.size()), url.size());
    const std::string rest = url.substr(end);
    url.resize(end);
    StripUrlPassword(url);
    kept += url + rest;
    line.remove_prefix(next);
  }
  return kept.append(line);
}

std::optional<std::string> AppendToCommandLine(std::string_view line, std::string_view word) {
  constexpr std::string_view kEndsOfWords = " \\|<>:.,-/!=\"'@";
  if (!line.empty() && kEndsOfWords.find(line.back()) == kEndsOfWords.npos) return std::nullopt;
  return std::string(line) + std::string(word) + " ";
}
