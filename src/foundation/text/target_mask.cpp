#include "foundation/text/target_mask.h"

#include <algorithm>

#include "foundation/settings.h"
#include "foundation/text/characters.h"
#include "platform/unicode.h"

namespace {

// A name as DOS wrote it: capitals, at most eight characters and three.
bool LooksLikeDos(std::string_view name) {
  std::size_t dot = std::min(name.find('.'), name.size());
  std::string_view rest = name.substr(std::min(dot + 1, name.size()));
  return CharacterCount(name.substr(0, dot)) <= 8 && CharacterCount(rest) <= 3 && Upper(name) == name;
}

void ApplyToBase(std::u32string_view mask, std::u32string_view name, std::u32string& result) {
  for (std::size_t i = 0; i < mask.size(); i++) {
    std::u32string_view left = name.substr(std::min(i, name.size()));
    if (mask[i] == '*') {
      result += left;
      return;
    }
    if (mask[i] != '?')
      result += mask[i];
    else if (!left.empty())
      result += left[0];
  }
}

void ApplyToExtension(std::u32string_view mask, std::u32string_view name, std::u32string& result) {
  for (std::size_t i = 0; i < mask.size(); i++) {
    if (mask[i] == '*') {
      result += name;
      name = {};
      if (i + 1 < mask.size() && mask[i + 1] == '.' && result.back() == '.') i++;
      continue;
    }
    if (mask[i] != '?')
      result += mask[i];
    else if (!name.empty())
      result += name[0];
    if (!name.empty()) name.remove_prefix(1);
  }
}
}  // namespace

std::string ApplyTargetMask(std::string_view mask, std::string_view name) {
  std::string lower;
  if (mask != "*.*" && mask.find_first_of("*?") != mask.npos && CurrentSettings()->small83Names &&
      LooksLikeDos(name))
    name = lower = Lower(name);

  std::u32string from = CharactersOf(name), pattern = CharactersOf(mask);
  std::size_t nameDot = std::min(from.rfind(U'.'), from.size()),
              maskDot = std::min(pattern.find(U'.'), pattern.size());
  auto behind = [](std::u32string_view text, std::size_t dot) {
    return text.substr(std::min(dot + 1, text.size()));
  };

  std::u32string result;
  ApplyToBase(std::u32string_view(pattern).substr(0, maskDot), std::u32string_view(from).substr(0, nameDot),
              result);
  result += U'.';
  ApplyToExtension(behind(pattern, maskDot), behind(from, nameDot), result);
  if (result.back() == U'.') result.pop_back();
  return BytesOf(result);
}

std::string TargetName(std::string_view mask, std::string_view name) {
  if (mask.empty() || mask == "*.*" || mask == "*") return std::string(name);
  return mask.find_first_of("*?") == mask.npos ? std::string(mask) : ApplyTargetMask(mask, name);
}
