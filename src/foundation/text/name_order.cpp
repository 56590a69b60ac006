#include "foundation/text/name_order.h"

#include <algorithm>

#include "platform/ascii.h"
#include "platform/unicode.h"

namespace {

// The length of a run of digits as bytes in the order of lengths.
void AppendLength(std::string& key, std::size_t length) {
  for (; length >= 255; length -= 255) key += '\xFF';
  key += static_cast<char>(length);
}

// Blanks and tabs never count. A run of digits is a "0", its length and its digits without the leading zeros.
std::string NaturalKey(std::string_view name) {
  const std::string text = FoldCase(name);
  std::string key;
  for (std::size_t at = 0; at < text.size();) {
    if (text[at] == ' ' || text[at] == '\t') {
      ++at;
    } else if (!IsDigit(text[at])) {
      key += text[at++];
    } else {
      while (at < text.size() && text[at] == '0') ++at;
      const std::size_t start = at;
      while (at < text.size() && IsDigit(text[at])) ++at;
      key += '0';
      AppendLength(key, at - start);
      key.append(text, start, at - start);
    }
  }
  key += '\0';
  return key += SortKey(name);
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
  // One character folds to one, but not always of as many bytes.
  return FirstCharacters(text, CharacterCount(std::string_view(folded).substr(0, at))).size();
}
