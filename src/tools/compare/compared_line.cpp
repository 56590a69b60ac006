#include "tools/compare/compared_line.h"

#include <algorithm>
#include <array>
#include <unordered_map>

#include "platform/unicode.h"
#include "tools/compare/anchor_search.h"

namespace tools {

namespace {

using ByteMap = std::array<char, 256>;

constexpr ByteMap MakeByteMap(bool lowerCase) {
  ByteMap map{};
  for (int c = 0; c < 256; ++c)
    map[c] = static_cast<char>(c == '\t' ? ' ' : lowerCase && c >= 'A' && c <= 'Z' ? c + 32 : c);
  return map;
}
constexpr ByteMap kKeepingCase = MakeByteMap(false), kLoweringCase = MakeByteMap(true);

// Tabs and blanks, and the case of ASCII letters. `text` may be what `buffer` holds.
std::string_view NormaliseBytes(std::string_view text, const ByteMap& map, bool squeeze,
                                std::string& buffer) {
  if (buffer.size() < text.size()) buffer.resize(text.size());
  char *const begin = buffer.data(), *end = begin;
  bool afterBlank = squeeze;
  for (const unsigned char byte : text) {
    const char c = *end = map[byte];
    const bool blank = squeeze & (c == ' ');
    end += !(blank & afterBlank);
    afterBlank = blank;
  }
  return {begin, end - (afterBlank && end > begin)};
}

bool IsAscii(std::string_view text) {
  unsigned char all = 0;
  for (const unsigned char byte : text) all |= byte;
  return all < 0x80;
}

std::u32string Utf16Characters(std::string_view bytes, Units units) {
  std::u32string text;
  for (std::size_t at = 0; at + 1 < bytes.size(); at += 2) {
    const char32_t unit = UnitAt(bytes, at, units);
    if (!text.empty() && text.back() >> 10 == 0x36 && unit >> 10 == 0x37)
      text.back() = 0x10000 + ((text.back() & 0x3FF) << 10 | (unit & 0x3FF));
    else
      text += unit;
  }
  // Half a unit differs too.
  if (bytes.size() % 2) text += static_cast<char32_t>(0xDC00 + static_cast<unsigned char>(bytes.back()));
  return text;
}

}  // namespace

std::u32string ComparedLine::Characters(const TextRules& rules, std::size_t most) const {
  const std::string_view taken = bytes.substr(0, most);
  if (units != Units::Bytes) return Utf16Characters(taken, units);
  const std::string text = IsUtf8(bytes) ? std::string(taken) : Decode(taken, rules.codePage);
  std::u32string characters;
  for (std::size_t at = 0; at < text.size();) characters += NextCharacter(text, at);
  return characters;
}

std::string_view ComparedLine::Normalised(const TextRules& rules, std::string& buffer) const {
  const ByteMap& map = rules.ignoreCase ? kLoweringCase : kKeepingCase;
  const bool inBytes = units == Units::Bytes;
  if (inBytes && (!rules.ignoreCase || IsAscii(bytes)))
    return NormaliseBytes(bytes, map, rules.ignoreRepeatedSpaces, buffer);

  const std::u32string characters = Characters(rules);
  const bool codePage = inBytes && !IsUtf8(bytes);
  // Bytes that the code page lacks would all look alike.
  if (codePage && characters.find_first_of(U"\uFFFD\x1A") != characters.npos)
    return NormaliseBytes(bytes, kKeepingCase, rules.ignoreRepeatedSpaces, buffer);
  buffer.clear();
  for (const char32_t c : characters) {
    if (codePage && c >= 0x80) buffer += '\xFF';  // never equal to a line in UTF-8
    AppendCharacter(buffer, rules.ignoreCase ? FoldCase(c) : c);
  }
  return NormaliseBytes(buffer, map, rules.ignoreRepeatedSpaces, buffer);
}

std::vector<CharacterRange> MarkedRanges(std::u32string line, std::u32string other, bool ignoreCase) {
  // The lines agree again where three characters do.
  std::unordered_map<std::u32string_view, std::uint32_t> numbers;
  const auto groupsOf = [&](std::u32string& text) {
    if (ignoreCase) std::ranges::transform(text, text.begin(), [](char32_t c) { return FoldCase(c); });
    std::vector<std::uint32_t> groups;
    for (std::size_t at = 0; at + 3 <= text.size(); ++at)
      groups.push_back(
          numbers.try_emplace(std::u32string_view(text).substr(at, 3), numbers.size()).first->second);
    return groups;
  };
  const std::vector<std::uint32_t> here = groupsOf(line), there = groupsOf(other);
  AnchorSearch search(here, there, std::vector<bool>(numbers.size(), true));

  std::vector<CharacterRange> ranges;
  for (std::size_t at = 0, otherAt = 0; at < line.size(); ++at, ++otherAt) {
    if (otherAt < other.size() && line[at] == other[otherAt]) continue;
    const Anchor anchor = search.Find(at, otherAt).value_or(Anchor{line.size() - at, 0});
    if (anchor.left > 0) ranges.push_back({at, at + anchor.left});
    at += anchor.left;
    otherAt += anchor.right;
  }
  return ranges;
}

}  // namespace tools
