#include "viewer/text_format.h"

#include <array>
#include <map>

#include "platform/unicode.h"

namespace viewer {
namespace {

constexpr char32_t kReplacement = 0xFFFD;
constexpr int kJapanese = 932, kUnixJapanese = 51932;

char32_t FirstOf(std::string_view bytes, int codePage) {
  const std::string text = Decode(bytes, codePage);
  std::size_t at = 0;
  return text.empty() ? kReplacement : NextCharacter(text, at);
}

char32_t OfByte(unsigned char byte, int codePage) {
  thread_local std::map<int, std::array<char32_t, 128>> pages;
  const auto [page, isNew] = pages.try_emplace(codePage);
  for (int i = 0; isNew && i < 128; ++i)
    page->second[i] = FirstOf(std::string(1, static_cast<char>(128 + i)), codePage);
  return page->second[byte - 128];
}

bool IsSurrogate(char32_t c) {
  return c >= 0xD800 && c < 0xE000;
}

Decoded Utf16At(std::string_view bytes, std::size_t at, bool bigEndian) {
  const auto unit = [&](std::size_t i) -> char32_t {
    return static_cast<unsigned char>(bytes[i + bigEndian]) |
           static_cast<unsigned char>(bytes[i + !bigEndian]) << 8;
  };
  if (at + 2 > bytes.size()) return {kReplacement, 1};
  const char32_t first = unit(at);
  if (!IsSurrogate(first)) return {first, 2};
  if (first >= 0xDC00 || at + 4 > bytes.size() || (unit(at + 2) & 0xFC00) != 0xDC00) return {kReplacement, 2};
  return {0x10000 + ((first & 0x3FF) << 10) + (unit(at + 2) & 0x3FF), 4};
}

bool BeginsPair(std::string_view bytes, std::size_t at, int codePage) {
  const auto lead = static_cast<unsigned char>(bytes[at]);
  if (codePage == kJapanese && lead >= 0xA1 && lead <= 0xDF) return false;  // half-width kana
  return at + 1 < bytes.size() && static_cast<unsigned char>(bytes[at + 1]) >= 0x40;
}

}  // namespace

bool TextFormat::IsDoubleByte() const {
  return !IsGrid() && (codePage == kJapanese || codePage == kUnixJapanese || codePage == 936 ||
                       codePage == 949 || codePage == 950);
}

Decoded DecodeAt(std::string_view bytes, std::size_t at, const TextFormat& format) {
  if (format.IsUtf16()) return Utf16At(bytes, at, format.codePage == kUtf16BigEndian);
  const auto byte = static_cast<unsigned char>(bytes[at]);
  if (byte < 128) return {byte, 1};
  if (format.codePage == kUtf8) {
    std::size_t next = at;
    const char32_t c = NextCharacter(bytes, next);
    return {IsSurrogate(c) ? kReplacement : c, static_cast<int>(next - at)};
  }
  if (format.IsDoubleByte() && BeginsPair(bytes, at, format.codePage))
    return {FirstOf(bytes.substr(at, 2), format.codePage), 2};
  return {OfByte(byte, format.codePage), 1};
}

}  // namespace viewer
