#include "fileops/typed_names.h"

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
