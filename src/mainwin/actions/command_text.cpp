#include "mainwin/actions/command_text.h"

#include <algorithm>
#include <vector>

#include "foundation/text/url_text.h"
#include "platform/ascii.h"

namespace {

// Of "ftp:/" or "ftp//", which lack something of a URL's beginning. 0 for other words.
std::size_t MistypedScheme(std::string_view word) {
  for (const std::string_view scheme : {"ftp", "ftps", "sftp", "http", "https"}) {
    const std::size_t end = std::min(word.find_first_not_of(":;/\\", scheme.size()), word.size());
    if (StartsWithNoCase(word, scheme) && end > scheme.size() && end < word.size()) return end;
  }
  return 0;
}

// "me:pw@host/pub" as the whole command; "12:30@work" may be anything.
bool IsLoginWithPath(std::string_view word) {
  const std::size_t at = word.rfind('@');
  return at != word.npos && word.find(':') < at && word.find('/', at) != word.npos;
}

// Where StripUrlPassword() shall begin.
std::vector<std::size_t> StartsOfAddresses(std::string_view line) {
  std::vector<std::size_t> starts;
  std::string_view former;
  for (std::size_t at = 0, end; at < line.size(); at = end + 1) {
    end = std::min(line.find(' ', at), line.size());
    std::string_view word = line.substr(at, end - at);
    if (word.empty()) continue;
    const std::size_t quote = word.starts_with('"');
    word.remove_prefix(quote);
    const std::size_t scheme = MistypedScheme(word);
    const bool isDrive = word.find(":\\") == 1;
    const bool isPlace =
        SameNoCase(former, "cd") || SameNoCase(former, "ftp") || (former.empty() && IsLoginWithPath(word));
    if (word.find("://") != word.npos)
      starts.push_back(at + quote);
    else if (scheme > 0 || (isPlace && !isDrive && word.find(':') != word.npos))
      starts.push_back(at + quote + scheme);
    former = word;
  }
  return starts;
}

}  // namespace

std::string WithoutPasswords(std::string_view line) {
  std::vector<std::size_t> starts = StartsOfAddresses(line);
  starts.push_back(line.size());
  std::string kept(line.substr(0, starts[0]));
  for (std::size_t i = 0; i + 1 < starts.size(); ++i) {
    std::string url(line.substr(starts[i], starts[i + 1] - starts[i]));
    // A password may hold blanks. What follows the first one behind the host is no part of the URL.
    const std::size_t end = std::min(url.find(' ', url.size() - SplitUrl(url).path.size()), url.size());
    const std::string rest = url.substr(end);
    url.resize(end);
    StripUrlPassword(url);
    kept += url + rest;
  }
  return kept;
}

std::optional<std::string> AppendToCommandLine(std::string_view line, std::string_view word) {
  constexpr std::string_view kEndsOfWords = " \\|<>:.,-/!=\"'@";
  if (!line.empty() && kEndsOfWords.find(line.back()) == kEndsOfWords.npos) return std::nullopt;
  return std::string(line) + std::string(word) + " ";
}
