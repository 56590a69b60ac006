#include "viewer/formats/html_entities.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "foundation/text/short_text.h"
#include "platform/ascii.h"
#include "platform/unicode.h"
#include "viewer/text_format.h"

namespace viewer {
namespace {

struct Entity {
  std::string_view name;
  char32_t character;
};

const std::vector<Entity>& Entities() {
  static const std::vector<Entity> all = [] {
    std::vector<Entity> list = {{"lt", '<'},    {"gt", '>'},    {"amp", '&'},  {"quot", '"'},
                                {"tilde", '~'}, {"xyxy", 0xF9}, {"bull", '*'}, {"prime", '\''},
                                {"frasl", '/'}, {"ensp", ' '},  {"emsp", ' '}, {"thinsp", ' '},
                                {"ndash", '-'}, {"mdash", '-'}, {"nbsp", ' '}};
    constexpr std::string_view kLatin1 =
        "iexcl cent pound curren yen brvbar sect uml copy ordf laquo not shy reg macr deg plusmn sup2 sup3 "
        "acute "
        "micro para middot cedil sup1 ordm raquo frac14 frac12 frac34 iquest Agrave Aacute Acirc Atilde Auml "
        "Aring AElig Ccedil Egrave Eacute Ecirc Euml Igrave Iacute Icirc Iuml ETH Ntilde Ograve Oacute Ocirc "
        "Otilde Ouml times Oslash Ugrave Uacute Ucirc Uuml Yacute THORN szlig agrave aacute acirc atilde "
        "auml "
        "aring aelig ccedil egrave eacute ecirc euml igrave iacute icirc iuml eth ntilde ograve oacute ocirc "
        "otilde ouml divide oslash ugrave uacute ucirc uuml yacute thorn yuml";
    char32_t code = 161;
    for (const std::string_view name : Split(kLatin1, ' ')) list.push_back({name, code++});
    return list;
  }();
  return all;
}

// The ASCII character that stands for one that the code page lacks.
char PlainStandIn(char32_t c) {
  constexpr std::string_view kLatinExtended =
      "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiJjJjKkkLlLlLlLlLlNnNnNnnNnOoOoOoOoRrRrRrSsSsSsSsTtTt"
      "Tt"
      "UuUuUuUuUuUuWwYyYZzZzZzf";
  static_assert(kLatinExtended.size() == 128);
  constexpr struct {
    char32_t first, last;
    char plain;
  } kSigns[] = {{8192, 8203, ' '}, {8216, 8219, '\''}, {8220, 8223, '"'}, {8242, 8242, '\''},
                {8243, 8243, '"'}, {8245, 8245, '\''}, {8246, 8246, '"'}, {8248, 8248, '^'},
                {8249, 8249, '<'}, {8250, 8250, '>'}};
  if (c >= 256 && c < 384) return kLatinExtended[c - 256];
  for (const auto& sign : kSigns)
    if (c >= sign.first && c <= sign.last) return sign.plain;
  return '-';
}

std::string Written(char32_t c, int codePage) {
  constexpr char32_t kNoBreakSpace = 160;
  if (c < 128) return std::string(1, c ? static_cast<char>(c) : ' ');
  std::string text;
  if (c < 256)  // pages mean 128 to 159 as the Western code page has them
    text = Decode(std::string(1, static_cast<char>(c)), kWesternCodePage);
  else if (codePage != kWesternCodePage && c <= 0x10FFFF && (c < 0xD800 || c > 0xDFFF))
    AppendCharacter(text, c);
  bool lossy = false;
  const std::string bytes = Encode(text, codePage, &lossy);
  if (!bytes.empty() && !lossy) return bytes;
  if (c >= 256) return std::string(1, PlainStandIn(c));
  const char letter = Decomposed(text)[0];  // without its accent
  return std::string(1, c == kNoBreakSpace ? ' ' : letter > 0 ? letter : '-');
}

// Numbered and Named get the text behind the "&". They return the character and set the length of its
// reference.
std::optional<char32_t> Numbered(std::string_view text, std::size_t& length) {
  const int base = text.size() > 1 && LowerAscii(text[1]) == 'x' ? 16 : 10;
  const std::size_t first = base == 16 ? 2 : 1;
  char32_t value = 0;
  for (length = first; length < text.size(); ++length) {
    const int digit = HexDigit(text[length]);
    if (digit < 0 || digit >= base) break;
    value = std::min<char32_t>(value * base + digit, 0x110000);
  }
  return length > first ? std::optional(value) : std::nullopt;
}

std::optional<char32_t> Named(std::string_view text, std::size_t& length, bool inAttribute) {
  for (const Entity& entity : Entities()) {
    if (!text.starts_with(entity.name)) continue;
    length = entity.name.size();
    const char next = length < text.size() ? LowerAscii(text[length]) : ' ';
    if (inAttribute && (next == '=' || IsDigit(next) || (next >= 'a' && next <= 'z'))) break;
    return entity.character;
  }
  return std::nullopt;
}

std::string DecodedValue(std::string_view value, int codePage) {
  std::string text;
  for (std::size_t at = 0; at < value.size();) {
    if (value[at] == '&')
      text += DecodeHtmlEntity(value, at, codePage, true);
    else
      text += value[at++];
  }
  std::ranges::replace_if(
      text, [](char c) { return c == '\r' || c == '\n'; }, ' ');
  return text;
}

}  // namespace

std::string DecodeHtmlEntity(std::string_view text, std::size_t& at, int codePage, bool inAttribute) {
  const std::string_view rest = text.substr(++at);
  std::size_t length = 0;
  const auto character = rest.starts_with('#') ? Numbered(rest, length) : Named(rest, length, inAttribute);
  if (!character) return "&";
  at += length + rest.substr(length).starts_with(';');
  return Written(*character, codePage);
}

std::string GetTagAttribute(std::string_view tag, std::string_view name, int codePage) {
  const auto takeUntil = [&](std::string_view ends) {
    const std::string_view taken = tag.substr(0, tag.find_first_of(ends));
    tag.remove_prefix(taken.size());
    return taken;
  };
  const auto skip = [&](std::string_view all) {
    tag.remove_prefix(std::min(tag.find_first_not_of(all), tag.size()));
  };
  takeUntil(" \t\r\n/");  // the name of the tag
  while (!tag.empty()) {
    skip(" \t\r\n/\"'");
    const bool wanted = SameNoCase(takeUntil(" \t\r\n/="), name);
    skip(" \t\r\n");
    if (!tag.starts_with('=')) continue;
    tag.remove_prefix(1);
    skip(" \t\r\n");
    std::string_view ends = " \t\r\n\"";
    if (tag.starts_with('"') || tag.starts_with('\'')) {
      ends = tag.substr(0, 1);
      tag.remove_prefix(1);
    }
    const std::string_view value = takeUntil(ends);
    if (wanted) return DecodedValue(value, codePage);
  }
  return {};
}

}  // namespace viewer
