#include "foundation/text/mask_list.h"

#include <algorithm>
#include <optional>

#include "platform/paths.h"
#include "platform/unicode.h"

namespace {

// The wildcards "*" and "?" as codes that no character has. FoldedName turns a mapped "*" in a file's name
// into the plain character, which must not match as a wildcard.
constexpr char32_t kAny = 0x110000, kOne = 0x110001;
constexpr char32_t kDotAny[] = {'.', kAny};
constexpr std::u32string_view kAnyExtension(kDotAny, 2);

// Takes the next mask off the list. Text in quotes is one mask; what stands right before the quote is
// dropped.
std::string_view NextMaskToken(std::string_view& list) {
  const std::size_t quote = list.find('"'), separator = list.find_first_of(" ;");
  if (quote == std::string_view::npos || separator < quote) {
    const std::string_view mask = list.substr(0, separator);
    list.remove_prefix(std::min(mask.size() + 1, list.size()));
    return mask;
  }
  list.remove_prefix(quote + 1);
  const std::string_view mask = list.substr(0, list.find('"'));
  list.remove_prefix(std::min(mask.size() + 1, list.size()));
  list.remove_prefix(std::min(list.find_first_not_of(' '), list.size()));
  return mask;
}

std::ptrdiff_t Dots(std::u32string_view text) {
  return std::count(text.begin(), text.end(), U'.');
}

}  // namespace

// Composed: "?" must match a letter with its accent, also where the name stores them as two characters.
FoldedName::FoldedName(std::string_view name) {
  std::string shown;
  if (std::ranges::any_of(name, [](char c) { return c & 0x80; })) name = shown = Composed(DisplayName(name));
  text.reserve(name.size());
  for (std::size_t at = 0; at < name.size();) text += FoldCase(NextCharacter(name, at));
}

Mask::Mask(std::string_view text) {
  const std::string typed = Composed(text);
  for (std::size_t at = 0; at < typed.size();) {
    const std::size_t begin = at;
    const char32_t c = NextCharacter(typed, at);
    if (c == '*' || c == '?')
      text_ += c == '*' ? kAny : kOne;
    else
      text_ += FoldedName(std::string_view(typed).substr(begin, at - begin)).text;
  }
}

bool Mask::Matches(const FoldedName& folded) const {
  const std::u32string_view mask = text_, name = folded.text;
  std::size_t m = 0, n = 0;
  std::optional<std::size_t> star;  // behind the last "*", which has taken the name up to `taken`
  std::size_t taken = 0;
  while (m < mask.size() || n < name.size()) {
    if (m < mask.size() && mask[m] == kAny) {
      star = ++m;
      taken = n;
      if (m == mask.size()) return true;
    } else if (m < mask.size() && n < name.size() && (mask[m] == kOne || mask[m] == name[n])) {
      ++m;
      ++n;
    } else {
      if (n == name.size()) {
        if (mask.substr(m) == kAnyExtension) return true;
        if (mask.substr(m) == U".") return Dots(name) == Dots(mask.substr(0, m));
      }
      if (!star || ++taken > name.size()) return false;
      m = *star;
      n = taken;
    }
  }
  return true;
}

MaskList::MaskList(std::string_view text) {
  const std::size_t bar = text.find('|');
  std::string_view includes = text.substr(0, bar);
  std::string_view excludes = bar == std::string_view::npos ? std::string_view() : text.substr(bar + 1);
  while (!includes.empty()) {
    std::string_view mask = NextMaskToken(includes);
    if (mask.ends_with('\\')) {
      folders_.Include(mask.substr(0, mask.size() - 1));
    } else if (!mask.empty()) {
      files_.Include(mask);
    }
  }
  while (!excludes.empty()) {
    std::string_view mask = NextMaskToken(excludes);
    if (mask.ends_with('\\')) {
      folders_.exclude.emplace_back(mask.substr(0, mask.size() - 1));
    } else if (!mask.empty()) {
      files_.exclude.emplace_back(mask);
    }
  }
}

void MaskList::Masks::Include(std::string_view mask) {
  const bool everything = mask == "*" || mask == "*.*";
  all = everything || (all && !include.empty());
  include.emplace_back(mask);
}

bool MaskList::Masks::Match(const FoldedName& name) const {
  auto matches = [&](const Mask& mask) { return mask.Matches(name); };
  return (all || std::any_of(include.begin(), include.end(), matches)) &&
         std::none_of(exclude.begin(), exclude.end(), matches);
}

bool MaskList::Matches(std::string_view name, bool folder) const {
  const Masks& masks = folder ? folders_ : files_;
  return (masks.all && masks.exclude.empty()) || masks.Match(FoldedName(name));
}

bool MaskList::Matches(const FoldedName& name, bool folder) const {
  return (folder ? folders_ : files_).Match(name);
}

bool MaskList::MatchesFolders(std::string_view path) const {
  for (std::size_t end; (end = path.find('\\')) != std::string_view::npos; path.remove_prefix(end + 1))
    if (!Matches(path.substr(0, end), true)) return false;
  return true;
}
