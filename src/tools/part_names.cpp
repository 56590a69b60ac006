#include "tools/part_names.h"

#include "foundation/files/look_up.h"
#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/files/folders.h"
#include "platform/paths.h"
#include "platform/unicode.h"
#include "tools/file_tool.h"

namespace tools {

namespace {

std::optional<std::string> CountedUp(std::string_view bytes) {
  std::u32string text;
  for (std::size_t at = 0; at < bytes.size();) text += NextCharacter(bytes, at);
  for (auto c = text.rbegin(); c != text.rend(); ++c) {
    if (*c == '9' || *c == 'Z' || *c == 'z') {
      *c -= *c == '9' ? 9 : 25;
      continue;
    }
    ++*c;
    const bool isCharacter = *c != 0xD800 && *c != 0xDD00 && *c <= 0x10FFFF;
    if (*c == '/' || *c == '\\' || !isCharacter) break;
    std::string next;
    for (const char32_t each : text) AppendCharacter(next, each);
    return next;
  }
  return std::nullopt;
}

std::string NumberCountedUp(std::string text) {
  std::size_t end = text.size();
  for (; end > 0 && text[end - 1] == '9'; --end) text[end - 1] = '0';
  if (end == 0 || !IsDigit(text[end - 1])) return text.insert(end, "1");
  ++text[end - 1];
  return text;
}

}  // namespace

std::optional<std::string> NextPartName(std::string_view name, Counting counting) {
  const std::string bytes = NameToHost(name);
  const std::string counted(counting == Counting::AtEnd ? std::string_view(bytes) : BaseOf(bytes));
  const auto next = counting == Counting::Decimal ? NumberCountedUp(counted) : CountedUp(counted);
  if (!next) return std::nullopt;
  return NameFromHost(*next + bytes.substr(counted.size()));
}

std::optional<std::string> PartFinder::Next(std::string_view path) {
  const std::string_view name = NameOf(path);
  for (const Counting counting : tries_) {
    const auto next = NextPartName(name, counting);
    auto found = next ? FindFileIn(FolderOf(path), *next) : std::nullopt;
    if (!found) continue;
    if (BaseOf(name) != name)  // without a dot all count at the end
      std::erase_if(tries_, [atEnd = counting == Counting::AtEnd](Counting each) {
        return (each == Counting::AtEnd) != atEnd;
      });
    return found;
  }
  return std::nullopt;
}

std::optional<std::string> FindFileIn(std::string_view folder, std::string_view name) {
  const auto found = FindName(folder, name);
  if (!found) return std::nullopt;
  std::string path = AddBackslash(folder) + *found;
  if (GetPathKind(path) != PathKind::File) return std::nullopt;
  return path;
}

}  // namespace tools
