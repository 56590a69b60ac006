
#include <algorithm>

#include "foundation/text/path_text.h"
#include "foundation/text/short_text.h"
#include "foundation/text/text_direction.h"
#include "platform/ascii.h"
#include "platform/paths.h"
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

std::string ReplaceBadNameChars(std::string_view name) {
  std::string result(name);
  for (char& c : result) {
    if (std::string_view("*?|/<>").find(c) != npos) c = '_';
    if (c == '"') c = '\'';
  }
  return result;
}
