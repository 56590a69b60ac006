#include "fileops/job/typed_names.h"

#include <algorithm>

#include "platform/paths.h"

std::string WithAllCharacters(std::string_view typed, std::string_view syntax) {
  constexpr std::string_view kMapped = ":*?\"<>|";
  std::string text;
  for (const char c : typed) {
    if (kMapped.find(c) != kMapped.npos && syntax.find(c) == syntax.npos)
      text += NameFromHost(std::string(1, c));
    else
      text += c == '/' ? '\\' : c;
  }
  return text;
}

namespace {

bool IsDrivePath(std::string_view path) {
  return HasDrive(path) && (path.size() == 2 || path[2] == '\\' || path[2] == '/');
}

}  // namespace

std::string SpellTypedNames(std::string_view typed) {
  const std::string path = TypedPath(typed);
  std::string spelled = path.substr(0, IsDrivePath(path) ? 2 : 0);
  for (std::string_view rest = std::string_view(path).substr(spelled.size()); !rest.empty();) {
    const std::string_view name = rest.substr(0, rest.find_first_of("\\/"));
    if (name.empty())
      spelled += '\\';
    else if (name.find_first_not_of('.') == name.npos)
      spelled += name;
    else
      spelled += NameFromHost(NameToHost(name));
    rest.remove_prefix(std::max<std::size_t>(name.size(), 1));
  }
  return spelled;
}
