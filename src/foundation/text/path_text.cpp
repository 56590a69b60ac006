#include "foundation/text/path_text.h"

#include <algorithm>
#include <mutex>

#include "foundation/text/text_direction.h"
#include "foundation/text/url_text.h"
#include "platform/ascii.h"
#include "platform/paths.h"
#include "platform/process/environment.h"
#include "platform/unicode.h"

namespace {

constexpr std::string_view kDelimiters = "/\\";
constexpr auto npos = std::string_view::npos;

bool IsDelimiter(char c) {
  return c == '/' || c == '\\';
}

std::size_t LeadingBackslashes(std::string_view path) {
  return std::min(path.find_first_not_of('\\'), path.size());
}

// Finds `old` whatever its case, as often as it occurs.
bool ReplaceName(std::string& text, std::string_view old) {
  constexpr std::string_view kNow = "Zarvane";
  bool replaced = false;
  for (std::size_t at = 0; at + old.size() <= text.size(); ++at) {
    if (!SameNoCase(std::string_view(text).substr(at, old.size()), old)) continue;
    text.replace(at, old.size(), kNow);
    at += kNow.size() - 1;
    replaced = true;
  }
  return replaced;
}

}  // namespace

bool IsAbsolutePath(std::string_view path) {
  return path.starts_with("\\\\") || HasDrive(path);
}

bool IsFtpConnectionPath(std::string_view path) {
  return path.size() >= 2 && IsDigit(path[0]) && path[1] == ':';
}

bool IsUncPath(std::string_view path) {
  return path.size() > 2 && LeadingBackslashes(path) == 2;
}

bool IsPluginFsPath(std::string_view path) {
  return path.size() > 3 && LeadingBackslashes(path) == 3;
}

bool IsUncServer(std::string_view path) {
  if (!IsUncPath(path)) return false;
  const std::size_t delimiter = path.find('\\', 2);
  return delimiter == npos || delimiter + 1 == path.size();
}

bool IsRootPath(std::string_view path) {
  if (path.size() == 3 && path[1] == ':' && path[2] == '\\') return true;
  if (!IsUncPath(path) || IsUncServer(path)) return false;
  const std::size_t end = path.find('\\', path.find('\\', 2) + 1);
  return end == npos || end + 1 == path.size();
}

std::string_view CutToRoot(std::string_view path) {
  if (path.size() >= 2 && path[1] == ':') return path.substr(0, 3);
  std::size_t end = npos;
  if (IsPluginFsPath(path)) {
    end = path.find('\\', 3);
  } else if (IsUncPath(path) && !IsUncServer(path)) {
    end = path.find('\\', path.find('\\', 2) + 1);
  }
  return end == npos ? path : path.substr(0, end + 1);
}

bool IsDotDir(std::string_view name) {
  return name == "." || name == "..";
}

std::string_view NameOf(std::string_view path) {
  return path.substr(path.find_last_of(kDelimiters) + 1);
}

std::string_view FolderOf(std::string_view path) {
  return path.substr(0, path.find_last_of(kDelimiters) + 1);
}

std::string_view StrAfterLast(std::string_view text, char c) {
  return text.substr(text.rfind(c) + 1);
}

bool HasExt(std::string_view path, std::string_view extension) {
  if (extension.starts_with('.')) extension.remove_prefix(1);
  const std::string_view name = StrAfterLast(path, '\\');
  const std::size_t dot = name.rfind('.');
  return dot != npos && SameNoCase(name.substr(dot + 1), extension);
}

std::string AddBackslash(std::string_view path) {
  std::string result(path);
  if (!path.empty() && path.back() != '\\') result += '\\';
  return result;
}

std::string AddSlash(std::string_view path) {
  std::string result(path);
  if (!path.empty() && path.back() != '/') result += '/';
  return result;
}

std::string AddPathDelim(std::string_view path) {
  if (IsPluginFsPath(path)) return AddBackslash(path);
  std::string result(path);
  if (!path.empty() && !IsDelimiter(path.back())) result += path.find('/') == npos ? '\\' : '/';
  return result;
}

std::string_view DelBackslash(std::string_view path) {
  if (path.ends_with('\\')) path.remove_suffix(1);
  return path;
}

std::string_view DelPathDelim(std::string_view path) {
  if (!path.empty() && IsDelimiter(path.back())) path.remove_suffix(1);
  return path;
}

std::string ShortPath(std::string_view path) {
  constexpr std::size_t kLimit = 60;
  const std::size_t count = CharacterCount(path);
  if (count <= kLimit) return PathInOrder(DisplayName(path));
  const std::size_t first = path.find_first_of(kDelimiters), last = path.find_last_of(kDelimiters);
  if (first != npos) {
    const std::size_t second = path.find_first_of(kDelimiters, first + 1);
    const std::size_t beforeLast = last > first ? path.find_last_of(kDelimiters, last - 1) : last;
    std::string_view head = path.substr(0, second == npos ? first : second);
    const std::string_view tail = path.substr(beforeLast);
    const std::size_t tailCount = CharacterCount(tail);
    if (CharacterCount(head) + tailCount > kLimit) head = path.substr(0, first);
    if (CharacterCount(head) + tailCount <= kLimit)
      return PathInOrder(DisplayName(head) + "\\..." + DisplayName(tail));
  }
  // Keeps the end, too: it holds the extension, and long names often differ there only.
  constexpr std::size_t kEnd = 20;
  const std::string_view begin = FirstCharacters(path, kLimit - kEnd),
                         end = path.substr(FirstCharacters(path, count - kEnd).size());
  return PathInOrder(DisplayName(begin) + CutMark(begin) + DisplayName(end));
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

std::string ReplaceBadNameChars(std::string_view name) {
  std::string result(name);
  for (char& c : result) {
    if (std::string_view("*?|/<>").find(c) != npos) c = '_';
    if (c == '"') c = '\'';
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

std::string DecodePercentEscapes(std::string_view text) {
  const std::string bytes = UnescapeUrlBytes(text);
  if (IsUtf8(bytes)) return bytes;
  std::string result;
  for (std::size_t at = 0; at < bytes.size();) {
    const std::size_t start = at;
    const char32_t c = NextCharacter(bytes, at);
    const std::string_view character = std::string_view(bytes).substr(start, at - start);
    result += c >= 0xDC80 && c <= 0xDCFF ? TextFromFile(character) : std::string(character);
  }
  return result;
}

bool IsBinaryBuf(std::string_view bytes) {
  return std::any_of(bytes.begin(), bytes.end(), [](unsigned char byte) { return byte < 7; });
}

std::string GetProgramDir() {
  return AddBackslash(KnownDir(Known::Program));
}

void SetProgramPathVar() {
  SetEnv("ZARVANE_PATH", KnownDir(Known::Program));
}

std::string ExpandPercentVars(std::string_view text) {
  static std::once_flag once;
  std::string result(text);
  if (result.find('%') == npos) return result;
  std::call_once(once, SetProgramPathVar);
  constexpr int kMostReplacements = 32;  // a variable may name itself
  for (int count = 0; count < kMostReplacements; ++count) {
    const std::size_t begin = result.find('%'), end = begin == npos ? npos : result.find('%', begin + 1);
    if (end == npos || end == begin + 1) break;
    const std::string value = GetEnv(std::string_view(result).substr(begin + 1, end - begin - 1));
    if (value.empty()) break;
    result.replace(begin, end - begin + 1, value);
  }
  return result;
}

std::string ReplaceOldProductName(std::string_view text) {
  const std::size_t mark = text.find('&');
  std::string result = RemoveAmpersand(text), accelerator;
  if (mark != npos) accelerator = FirstCharacters(text.substr(mark + 1), 1);
  const bool longName = ReplaceName(result, "quivane");
  if (!ReplaceName(result, "quivan") && !longName) return std::string(text);
  if (const std::size_t at = result.find(accelerator); !accelerator.empty() && at != npos)
    result.insert(at, "&");
  return result;
}
