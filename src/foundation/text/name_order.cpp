#include "foundation/text/name_order.h"

#include <algorithm>

#include "platform/ascii.h"
#include "platform/unicode.h"

namespace {

// Writes a length so that texts sort like the lengths: 8 is "8", 9 is "90", 10 is "91" ... 18 is "990".
void AppendLength(std::string& text, std::size_t length) {
  for (; length >= 9; length -= 9) text += '9';
  text += static_cast<char>('0' + length);
}

// The locale's key of a changed name: without blanks and tabs, and with each number's length before its
// digits, so that 9 sorts before 10. Leading zeros go.
std::string NaturalKey(std::string_view name) {
  std::string text;
  for (std::size_t at = 0; at < name.size();) {
    if (name[at] == ' ' || name[at] == '\t') {
      ++at;
    } else if (!IsDigit(name[at])) {
      text += name[at++];
    } else {
      while (at < name.size() && name[at] == '0') ++at;
      const std::size_t start = at;
      while (at < name.size() && IsDigit(name[at])) ++at;
      AppendLength(text, at - start);
      text += name.substr(start, at - start);
    }
  }
  return SortKey(text) + '\0' + SortKey(name);
}

std::string PartsKey(std::string_view name) {
  std::string key;
  for (std::size_t end = 0; end != std::string_view::npos;
       name.remove_prefix(std::min(end + 1, name.size()))) {
    end = name.find('\x1F');
    key += SortKey(name.substr(0, end));
    key += '\0';
  }
  return key;
}

}  // namespace

std::string NameKey(std::string_view name, NameOrder order) {
  switch (order) {
    case NameOrder::Locale:
      return SortKey(name);
    case NameOrder::Upper:
      return Upper(FoldCase(name));
    case NameOrder::Natural:
      return NaturalKey(name);
    case NameOrder::Parts:
      return PartsKey(name);
  }
  return {};
}

int CompareNames(std::string_view a, std::string_view b, NameOrder order) {
  const int result = NameKey(a, order).compare(NameKey(b, order));
  return (result > 0) - (result < 0);
}

bool SameFolded(std::string_view a, std::string_view b) {
  return a == b || FoldCase(a) == FoldCase(b);
}

std::size_t FindFolded(std::string_view text, std::string_view part) {
  const std::string folded = FoldCase(text);
  const std::size_t at = folded.find(FoldCase(part));
  if (at == std::string::npos) return at;
  // Folding keeps the number of characters, but not that of bytes.
  return FirstCharacters(text, CharacterCount(std::string_view(folded).substr(0, at))).size();
}
