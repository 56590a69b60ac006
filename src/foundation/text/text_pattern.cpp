#include "foundation/text/text_pattern.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string>
#include <utility>
#include <vector>

#include "foundation/text/regex.h"
#include "foundation/text/short_text.h"
#include "platform/unicode.h"

namespace {

constexpr std::size_t kBlock = 1 << 20, kFirstBlock = 1 << 16;  // many hits stand at the beginning
constexpr std::size_t kContext = 8;                             // whole characters on both sides of a hit
constexpr std::size_t kLineOverlap = 4096;                      // of lines longer than half a block
constexpr auto npos = std::string_view::npos;

// One character or byte of what is looked for. A hex byte stands for itself, whatever the case.
struct Symbol {
  char32_t value;
  bool isCode = false;
};

bool IsHex(std::string_view text, std::size_t at) {
  return at < text.size() && std::isxdigit(static_cast<unsigned char>(text[at]));
}

std::uint32_t HexValue(std::string_view digits) {
  return static_cast<std::uint32_t>(std::stoul(std::string(digits), nullptr, 16));
}

// The characters of a quoted run, whose opening quote stands at `at`; a doubled quote is one.
void TakeQuoted(std::string_view text, std::size_t& at, std::vector<Symbol>& symbols) {
  const char quote = text[at++];
  while (at < text.size()) {
    if (text[at] == quote) {
      if (at + 1 == text.size() || text[at + 1] != quote) break;
      ++at;
    }
    symbols.push_back({NextCharacter(text, at)});
  }
  ++at;
}

// Hex text as bytes: two digits each, with any characters between them. A single digit at the beginning or
// behind a blank is a byte, too.
std::optional<std::vector<Symbol>> ParseHexString(std::string_view text) {
  std::vector<Symbol> symbols;
  std::string digits;
  auto takeDigits = [&] {
    for (std::size_t i = 0; i + 1 < digits.size(); i += 2)
      symbols.push_back({HexValue(std::string_view(digits).substr(i, 2)), true});
    const bool paired = digits.size() % 2 == 0;
    digits.clear();
    return paired;
  };
  if (IsHex(text, 0) && !IsHex(text, 1)) digits = "0";
  for (std::size_t at = 0; at < text.size();) {
    if (text[at] == '"' || text[at] == '\'') {
      if (!takeDigits()) return std::nullopt;
      TakeQuoted(text, at, symbols);
      continue;
    }
    if (IsHex(text, at)) digits += text[at];
    if (text[at] == ' ' && IsHex(text, at + 1) && !IsHex(text, at + 2)) digits += '0';
    ++at;
  }
  if (!takeDigits() || symbols.empty()) return std::nullopt;
  return symbols;
}

// Hex text for UTF-16: groups of up to four digits, each one unit.
std::optional<std::vector<Symbol>> ParseHexStringW(std::string_view text) {
  std::vector<Symbol> symbols;
  for (std::size_t at = 0; at < text.size();) {
    if (text[at] == '"' || text[at] == '\'') {
      TakeQuoted(text, at, symbols);
    } else if (text[at] == ' ') {
      ++at;
    } else if (IsHex(text, at)) {
      std::size_t end = at;
      while (end < at + 4 && IsHex(text, end)) ++end;
      symbols.push_back({HexValue(text.substr(at, end - at)), true});
      at = end;
    } else {
      return std::nullopt;
    }
  }
  if (symbols.empty()) return std::nullopt;
  return symbols;
}

std::vector<Symbol> Characters(std::string_view text) {
  std::vector<Symbol> symbols;
  for (std::size_t at = 0; at < text.size();) symbols.push_back({NextCharacter(text, at)});
  return symbols;
}

// The bytes to find in one encoding, in lower and in upper case. Find compares byte by byte and takes either;
// Fits then checks that each character is wholly of one case.
struct Needle {
  std::string lower, upper;
  std::vector<std::size_t> characters;  // where each begins
  bool exact = true;
  bool bigEndian = false;

  std::size_t Size() const { return lower.size(); }

  bool Fits(const char* at) const {
    if (exact) return std::memcmp(at, lower.data(), Size()) == 0;
    for (std::size_t i = Size(); i-- > 0;)
      if (at[i] != lower[i] && at[i] != upper[i]) return false;
    for (std::size_t i = 0; i < characters.size(); ++i) {
      const std::size_t begin = characters[i], end = i + 1 < characters.size() ? characters[i + 1] : Size();
      if (end - begin > 1 && std::memcmp(at + begin, lower.data() + begin, end - begin) != 0 &&
          std::memcmp(at + begin, upper.data() + begin, end - begin) != 0)
        return false;
    }
    return true;
  }

  // Tests sixteen positions at once for the first and the last byte, and compares the rest only where both
  // fit.
  std::size_t Find(std::string_view block, std::size_t from) const {
    using Bytes = char __attribute__((vector_size(16)));
    if (from > block.size() || block.size() - from < Size()) return npos;
    const std::size_t last = Size() - 1, end = block.size() - last;
    const auto fitting = [&](std::size_t at, std::size_t i) {
      Bytes bytes;
      std::memcpy(&bytes, block.data() + at + i, sizeof bytes);
      return (bytes == lower[i]) | (bytes == upper[i]);
    };
    std::size_t at = from;
    for (; at + sizeof(Bytes) <= end; at += sizeof(Bytes)) {
      const auto both = fitting(at, 0) & fitting(at, last);
      std::uint64_t halves[2];
      std::memcpy(halves, &both, sizeof halves);
      if ((halves[0] | halves[1]) == 0) continue;
      for (std::size_t i = 0; i < sizeof(Bytes); ++i)
        if (both[i] && Fits(block.data() + at + i)) return at + i;
    }
    for (; at < end; ++at)
      if (Fits(block.data() + at)) return at;
    return npos;
  }
};

// A character in an encoding; "" when it has none there.
std::string EncodeCharacter(char32_t c, int codePage) {
  std::string text;
  AppendCharacter(text, c);
  bool lossy = false;
  std::string bytes = Encode(text, codePage, &lossy);
  return lossy ? std::string() : bytes;
}

std::optional<Needle> MakeNeedle(const std::vector<Symbol>& symbols, const TextOptions& options,
                                 int codePage) {
  Needle needle;
  needle.bigEndian = codePage == 1201;
  for (const Symbol& symbol : symbols) {
    std::string lower, upper;
    if (symbol.isCode) {
      lower = options.utf16
                  ? std::string{static_cast<char>(symbol.value), static_cast<char>(symbol.value >> 8)}
                  : std::string(1, static_cast<char>(symbol.value));
      if (needle.bigEndian) std::reverse(lower.begin(), lower.end());
      upper = lower;
    } else if (options.caseSensitive) {
      lower = upper = EncodeCharacter(symbol.value, codePage);
    } else {
      std::string typed;
      AppendCharacter(typed, symbol.value);
      std::size_t at = 0;
      lower = EncodeCharacter(NextCharacter(Lower(typed), at), codePage);
      upper = EncodeCharacter(NextCharacter(Upper(typed), at = 0), codePage);
      // When the encoding lacks one of the cases, or they differ in length, only the typed one is found.
      if (lower.size() != upper.size()) lower = upper = EncodeCharacter(symbol.value, codePage);
    }
    if (lower.empty()) return std::nullopt;
    needle.characters.push_back(needle.Size());
    needle.lower += lower;
    needle.upper += upper;
  }
  needle.exact = needle.lower == needle.upper;
  return needle;
}

bool IsLineEnd(const TextBlock& block, std::size_t at, bool utf16) {
  if (!utf16) return block.bytes[at] == '\n' || block.bytes[at] == '\r';
  if (at + 2 > block.bytes.size()) return false;
  const char low = block.bytes[at + block.bigEndian], high = block.bytes[at + !block.bigEndian];
  return high == 0 && (low == '\n' || low == '\r');
}

// A piece of a line that is cut anywhere: without the broken characters at its ends.
std::string_view WholeCharacters(std::string_view piece, LineCut cut) {
  std::string_view whole = piece;
  auto continues = [](char byte) { return (byte & 0xC0) == 0x80; };
  for (int i = 0; cut.front && i < 3 && !whole.empty() && continues(whole.front()); ++i)
    whole.remove_prefix(1);
  for (std::size_t back = 1; cut.back && back <= 3 && back <= whole.size(); ++back) {
    const std::size_t start = whole.size() - back;
    if (continues(whole[start])) continue;
    if (std::size_t at = start; NextCharacter(whole, at) >= 0xDC80 && at == start + 1)
      whole = whole.substr(0, start);
    break;
  }
  return IsUtf8(whole) ? whole : piece;
}

std::optional<RegexHit> NextMatch(const Regex& regex, std::string_view text, std::size_t from, LineCut cut) {
  while (from < text.size() && (text[from] & 0xC0) == 0x80) ++from;
  return regex.Find(text, from, cut);
}

// The last match that begins at `from` or before. It starts near `from` and goes back in growing steps:
// matching a long line from its beginning for every step would be quadratic.
std::optional<RegexHit> LastMatch(const Regex& regex, std::string_view text, std::size_t from, LineCut cut) {
  for (std::size_t step = 16;; step *= 2) {
    const std::size_t start = from - std::min(step, from);
    std::optional<RegexHit> last, hit = NextMatch(regex, text, start, cut);
    while (hit && hit->at <= from) {
      last = hit;
      hit = hit->at + 1 < text.size() ? NextMatch(regex, text, hit->at + 1, cut) : std::nullopt;
    }
    if (last || start == 0) return last;
  }
}

// A typed line end is CR LF or a lone LF.
std::vector<std::vector<Symbol>> Spellings(std::string_view text, const TextOptions& options) {
  if (options.hex) {
    const auto symbols = options.utf16 ? ParseHexStringW(text) : ParseHexString(text);
    if (!symbols) return {};
    return {*symbols};
  }
  const std::string plain = UnescapeText(text);
  if (plain.find("\r\n") == npos) return {Characters(plain)};
  return {Characters(plain), Characters(ReplaceChar(plain, '\r', ""))};
}

}  // namespace

struct TextPattern::Search {
  TextOptions options;
  std::vector<Needle> needles;
  Regex regex;
  std::array<bool, 256> wordBytes = {};  // letters and digits of the code page

  std::size_t Unit() const { return options.utf16 ? 2 : 1; }
  std::size_t Longest() const {
    std::size_t longest = 0;
    for (const Needle& needle : needles) longest = std::max(longest, needle.Size());
    return longest;
  }

  // Whether a character of a word stands there; nothing when the block does not tell.
  std::optional<bool> WordBefore(const TextBlock& block, std::size_t at, bool underscore) const;
  std::optional<bool> WordAfter(const TextBlock& block, std::size_t at, bool underscore) const;
  bool IsWord(char32_t c, bool underscore) const {
    if (c >= 0xDC80 && c <= 0xDCFF) return wordBytes[c - 0xDC00];
    return IsWordCharacter(c) && (underscore || c != '_');
  }
  char32_t Utf16At(const TextBlock& block, std::size_t at) const {
    std::size_t start = 0;
    const std::string text = Decode(block.bytes.substr(at, 2), block.bigEndian ? 1201 : 1200);
    return NextCharacter(text, start);
  }

  bool Takes(const TextBlock& block, const Needle& needle, std::size_t at, bool back) const {
    if (at % Unit() != 0) return false;
    if (!options.wholeWords) return true;
    // Backwards "_" joins no words.
    return WordBefore(block, at, !back) == false && WordAfter(block, at + needle.Size(), !back) == false;
  }

  std::optional<TextHit> FindNeedle(const TextBlock& block, std::size_t from) const;
  std::optional<TextHit> FindNeedleBack(const TextBlock& block, std::size_t from) const;

  struct Line {
    std::size_t begin, end;
    LineCut cut;
  };
  Line LineAt(const TextBlock& block, std::size_t at) const;
  // Whether the next block will hold this line whole. Then it is searched there.
  static bool IsLeft(const TextBlock& block, const Line& line, bool back) {
    return (back ? line.cut.front : line.cut.back) && line.end - line.begin <= block.bytes.size() / 2;
  }
  std::optional<TextHit> FindInLine(const TextBlock& block, const Line& line, std::size_t from,
                                    bool back) const;
  std::optional<TextHit> FindInUtf8Lines(const TextBlock& block, std::size_t& from) const;
  std::optional<TextHit> FindLine(const TextBlock& block, std::size_t from) const;
  std::optional<TextHit> FindLineBack(const TextBlock& block, std::size_t from) const;
};

std::optional<bool> TextPattern::Search::WordBefore(const TextBlock& block, std::size_t at,
                                                    bool underscore) const {
  if (at == 0) return block.begins ? std::optional(false) : std::nullopt;
  if (options.utf16) return IsWord(Utf16At(block, at - 2), underscore);
  std::size_t start = at - 1;
  while (start > 0 && at - start < 4 && (block.bytes[start] & 0xC0) == 0x80) --start;
  std::size_t next = start;
  const char32_t c = NextCharacter(block.bytes, next);
  return next == at ? IsWord(c, underscore) : wordBytes[static_cast<unsigned char>(block.bytes[at - 1])];
}

std::optional<bool> TextPattern::Search::WordAfter(const TextBlock& block, std::size_t at,
                                                   bool underscore) const {
  const std::size_t left = block.bytes.size() - at;
  if (left < Unit()) return block.ends ? std::optional(false) : std::nullopt;
  if (options.utf16) return IsWord(Utf16At(block, at), underscore);
  if (left < 4 && !block.ends && (block.bytes[at] & 0x80)) return std::nullopt;
  return IsWord(NextCharacter(block.bytes, at), underscore);
}

std::optional<TextHit> TextPattern::Search::FindNeedle(const TextBlock& block, std::size_t from) const {
  std::optional<TextHit> first;
  for (const Needle& needle : needles) {
    if (options.utf16 && needle.bigEndian != block.bigEndian) continue;
    std::size_t at = needle.Find(block.bytes, from);
    while (at != npos && !Takes(block, needle, at, false)) at = needle.Find(block.bytes, at + 1);
    if (at != npos && (!first || at < first->at)) first = TextHit{at, needle.Size()};
  }
  return first;
}

std::optional<TextHit> TextPattern::Search::FindNeedleBack(const TextBlock& block, std::size_t from) const {
  std::optional<TextHit> last;
  for (const Needle& needle : needles) {
    if (block.bytes.size() < needle.Size() || (options.utf16 && needle.bigEndian != block.bigEndian))
      continue;
    for (std::size_t next = std::min(from, block.bytes.size() - needle.Size()) + 1; next-- > 0;) {
      if (!needle.Fits(block.bytes.data() + next) || !Takes(block, needle, next, true)) continue;
      if (!last || next > last->at) last = TextHit{next, needle.Size()};
      break;
    }
  }
  return last;
}

TextPattern::Search::Line TextPattern::Search::LineAt(const TextBlock& block, std::size_t at) const {
  const std::size_t unit = Unit(), size = block.bytes.size();
  at -= at % unit;
  std::size_t begin = at, end = at;
  while (begin >= unit && !IsLineEnd(block, begin - unit, options.utf16)) begin -= unit;
  while (end < size && !IsLineEnd(block, end, options.utf16)) end = std::min(end + unit, size);
  return {begin, end, {begin == 0 && !block.begins, end == size && !block.ends}};
}

std::optional<TextHit> TextPattern::Search::FindInLine(const TextBlock& block, const Line& line,
                                                       std::size_t from, bool back) const {
  std::string_view text = block.bytes.substr(line.begin, line.end - line.begin);
  int codePage = options.utf16 ? (block.bigEndian ? 1201 : 1200) : options.codePage;
  std::size_t begin = line.begin;
  if (!options.utf16) {
    const std::string_view whole = WholeCharacters(text, line.cut);
    begin += whole.data() - text.data();
    text = whole;
    if (IsUtf8(text)) codePage = 65001;
  }
  if (back && from < begin) return std::nullopt;
  from = from > begin ? std::min(from - begin, text.size()) : 0;
  const auto find = [&](std::string_view utf8, std::size_t at) {
    return back ? LastMatch(regex, utf8, at, line.cut) : NextMatch(regex, utf8, at, line.cut);
  };
  if (codePage == 65001) {
    const auto hit = find(text, from);
    if (!hit) return std::nullopt;
    return TextHit{begin + hit->at, hit->length};
  }
  if (back) from -= from % Unit();
  const std::string decoded = Decode(text, codePage);
  const auto hit = find(decoded, Decode(text.substr(0, from), codePage).size());
  if (!hit) return std::nullopt;
  const std::string_view found(decoded);
  return TextHit{begin + Encode(found.substr(0, hit->at), codePage).size(),
                 Encode(found.substr(hit->at, hit->length), codePage).size()};
}

// The quick way for UTF-8: gives the block to PCRE2 as it is, which finds the line ends itself. Moves `from`
// behind the lines that were searched: all but the last one, which may be cut, or none.
std::optional<TextHit> TextPattern::Search::FindInUtf8Lines(const TextBlock& block, std::size_t& from) const {
  const std::size_t last = options.utf16 ? npos : block.bytes.rfind('\n');
  if (last == npos || last < from) return std::nullopt;
  const std::string_view lines = block.bytes.substr(0, last);
  if (!IsUtf8(lines.substr(from))) return std::nullopt;
  for (std::size_t feed = 0, carriage = 0; from <= last;) {
    if (feed <= from) feed = std::min(lines.find('\n', from), last);
    if (carriage <= from) carriage = std::min(lines.find('\r', from), last);
    const std::size_t end = std::min(feed, carriage);
    if (end > from)
      if (const auto hit = regex.Find(lines.substr(from, end - from), 0, {}))
        return TextHit{from + hit->at, hit->length};
    from = end + 1;
  }
  return std::nullopt;
}

std::optional<TextHit> TextPattern::Search::FindLine(const TextBlock& block, std::size_t from) const {
  bool firstLine = true;  // it may be cut, and the search may begin inside it
  while (from < block.bytes.size()) {
    const Line line = LineAt(block, from);
    if (line.end > line.begin && !IsLeft(block, line, false))
      if (auto hit = FindInLine(block, line, from, false)) return hit;
    from = line.end + Unit();
    if (std::exchange(firstLine, false))
      if (auto hit = FindInUtf8Lines(block, from)) return hit;
  }
  return std::nullopt;
}

std::optional<TextHit> TextPattern::Search::FindLineBack(const TextBlock& block, std::size_t from) const {
  if (block.bytes.empty()) return std::nullopt;
  for (std::size_t at = std::min(from, block.bytes.size() - 1);;) {
    const Line line = LineAt(block, at);
    if (line.end > line.begin && !IsLeft(block, line, true))
      if (auto hit = FindInLine(block, line, from, true)) return hit;
    if (line.begin < Unit()) return std::nullopt;
    at = line.begin - Unit();
  }
}

TextPattern::TextPattern(std::string_view text, const TextOptions& options) {
  auto search = std::make_shared<Search>();
  search->options = options;
  search_ = search;
  if (text.empty()) return;
  if (options.regex) {
    search->regex = Regex(text, options.caseSensitive, options.wholeWords);
    return;
  }
  const std::array<int, 2> codePages =
      options.utf16 ? std::array{1200, 1201} : std::array{65001, options.codePage};
  for (const std::vector<Symbol>& symbols : Spellings(text, options))
    for (int codePage : codePages) {
      auto needle = MakeNeedle(symbols, options, codePage);
      const auto same = [&](const Needle& other) {
        return !options.utf16 && other.lower == needle->lower && other.upper == needle->upper;
      };
      if (needle && std::none_of(search->needles.begin(), search->needles.end(), same))
        search->needles.push_back(std::move(*needle));
    }
  if (!options.wholeWords || options.codePage == 65001) return;
  for (int byte = 128; byte < 256; ++byte) {
    std::size_t at = 0;
    const std::string character = Decode(std::string(1, static_cast<char>(byte)), options.codePage);
    search->wordBytes[byte] = !character.empty() && IsWordCharacter(NextCharacter(character, at));
  }
}

bool TextPattern::Valid() const {
  return !search_->needles.empty() || search_->regex.Valid();
}

bool TextPattern::IsUtf16() const {
  return search_->options.utf16;
}

std::optional<TextHit> TextPattern::Find(const TextBlock& block, std::size_t from) const {
  return search_->options.regex ? search_->FindLine(block, from) : search_->FindNeedle(block, from);
}

std::optional<TextHit> TextPattern::FindBack(const TextBlock& block, std::size_t from) const {
  return search_->options.regex ? search_->FindLineBack(block, from) : search_->FindNeedleBack(block, from);
}

std::size_t TextPattern::Overlap(const TextBlock& block, bool back) const {
  if (!search_->options.regex) return search_->Longest() + kContext;
  const std::size_t size = block.bytes.size(), unit = search_->Unit();
  if (size == 0) return 0;
  const Search::Line line = search_->LineAt(block, back ? 0 : size - 1);
  if (line.end - line.begin > size / 2) return std::min(kLineOverlap, size / 2);
  return line.end - line.begin + unit;  // with the line end beside it, which tells that the line is whole
}

std::string_view ContentSearch::Fill(const Read& read, std::uint64_t position, std::size_t count) {
  if (capacity_ < count) {
    buffer_ = std::make_unique_for_overwrite<char[]>(count);
    capacity_ = count;
  }
  return {buffer_.get(), read(position, buffer_.get(), count)};
}

std::optional<TextHit> ContentSearch::Find(const TextPattern& pattern, const Read& read, std::uint64_t from,
                                           const Stop& stop) {
  const std::size_t overlap = pattern.Overlap({});
  std::size_t size = std::max(kFirstBlock, 4 * overlap);
  const std::uint64_t context = std::max(overlap, kLineOverlap);
  TextBlock block;
  if (pattern.IsUtf16() && from > context) block.bigEndian = Fill(read, 0, 2) == "\xFE\xFF";
  for (std::uint64_t base = from > context ? (from - context) & ~1ull : 0;;) {
    block.bytes = Fill(read, base, size);
    block.begins = base == 0;
    block.ends = block.bytes.size() < size;
    if (block.begins && pattern.IsUtf16()) block.bigEndian = block.bytes.starts_with("\xFE\xFF");
    if (auto hit = pattern.Find(block, from > base ? from - base : 0))
      return TextHit{base + hit->at, hit->length};
    if (block.ends || (stop && stop())) return std::nullopt;
    base = (base + size - pattern.Overlap(block)) & ~1ull;
    size = std::max(kBlock, size);
  }
}

std::optional<TextHit> ContentSearch::FindBack(const TextPattern& pattern, const Read& read,
                                               std::uint64_t size, std::uint64_t from, const Stop& stop) {
  const std::size_t overlap = pattern.Overlap({});
  const std::size_t most = std::max(kBlock, 4 * overlap);
  TextBlock block;
  if (pattern.IsUtf16()) block.bigEndian = Fill(read, 0, 2) == "\xFE\xFF";
  from = std::min(from, size);
  for (std::uint64_t end = std::min<std::uint64_t>(size, from + std::max(overlap, kLineOverlap));;) {
    const std::uint64_t base = end > most ? (end - most + 1) & ~1ull : 0;
    block.bytes = Fill(read, base, end - base);
    block.begins = base == 0;
    block.ends = end == size;
    if (from >= base)
      if (auto hit = pattern.FindBack(block, from - base)) return TextHit{base + hit->at, hit->length};
    if (block.begins || (stop && stop())) return std::nullopt;
    end = base + pattern.Overlap(block, true);
  }
}
