#include "platform/unicode.h"

#include <unicode/coll.h>
#include <unicode/dcfmtsym.h>
#include <unicode/normalizer2.h>
#include <unicode/smpdtfmt.h>
#include <unicode/sortkey.h>
#include <unicode/uchar.h>
#include <unicode/ucnv.h>
#include <unicode/uidna.h>
#include <unicode/ulocdata.h>
#include <unicode/unistr.h>
#include <unicode/uspoof.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace {

constexpr char32_t kReplacement = 0xFFFD;
constexpr int kEucJp = 51932, kUtf8 = 65001;

// The locale that the environment names for one category.
std::string LocaleName(const char* category) {
  for (const char* variable : {"LC_ALL", category, "LANG"}) {
    const char* value = std::getenv(variable);
    if (value && *value) return value;
  }
  return {};
}

// C, C.UTF-8 and POSIX mean "no locale". ICU would take them for en_US, so they become its root locale.
icu::Locale LocaleFor(const char* category) {
  const std::string name = LocaleName(category);
  std::string language = name.substr(0, name.find_first_of(".@"));
  if (language.empty() || language == "C" || language == "POSIX") return icu::Locale::getRoot();
  return icu::Locale::createCanonical(name.c_str());
}

bool IsAsciiUpper(char c) {
  return c >= 'A' && c <= 'Z';
}
bool IsAsciiLower(char c) {
  return c >= 'a' && c <= 'z';
}

// The length of the text's beginning that is plain ASCII. Tests eight bytes at a time.
std::size_t AsciiLength(std::string_view text) {
  std::size_t at = 0;
  for (; at + 8 <= text.size(); at += 8) {
    std::uint64_t bytes;
    std::memcpy(&bytes, text.data() + at, 8);
    if (std::uint64_t high = bytes & 0x8080808080808080u) {
      static_assert(std::endian::native == std::endian::little);
      return at + std::countr_zero(high) / 8;
    }
  }
  while (at < text.size() && static_cast<unsigned char>(text[at]) < 0x80) ++at;
  return at;
}

template <class Map>
std::string MapCharacters(std::string_view text, Map map) {
  std::string result;
  result.reserve(text.size());
  for (std::size_t at = 0; at < text.size();) AppendCharacter(result, map(NextCharacter(text, at)));
  return result;
}

char32_t Typed(char32_t c) {
  return c >= 0xF020 && c < 0xF07F ? c - 0xF000 : c;
}

struct Order {
  std::unique_ptr<icu::Collator> collator;

  Order() {
    UErrorCode status = U_ZERO_ERROR;
    collator.reset(icu::Collator::createInstance(LocaleFor("LC_COLLATE"), status));
    if (U_FAILURE(status)) {
      status = U_ZERO_ERROR;
      collator.reset(icu::Collator::createInstance(icu::Locale::getRoot(), status));
    }
    collator->setStrength(icu::Collator::SECONDARY);
  }
};

const icu::Collator& NameCollator() {
  static const Order order;
  return *order.collator;
}

// The name for ICU's collator, without hyphens and apostrophes: they only count between names that are equal
// otherwise.
std::size_t WithoutLightMarks(std::string_view name, char16_t* units) {
  std::size_t count = 0;
  for (std::size_t at = 0; at < name.size();) {
    const char32_t c = Typed(NextCharacter(name, at));
    if (c == '-' || c == '\'') continue;
    U16_APPEND_UNSAFE(units, count, c);
  }
  return count;
}

void AppendFolded(std::string& text, std::string_view name) {
  const std::size_t ascii = AsciiLength(name), start = text.size();
  text += name.substr(0, ascii);
  for (std::size_t at = start; at < text.size(); ++at)
    if (IsAsciiUpper(text[at])) text[at] += 32;
  for (std::size_t at = ascii; at < name.size();) AppendCharacter(text, FoldCase(NextCharacter(name, at)));
}

std::string Normalized(std::string_view name, const icu::Normalizer2* form) {
  UErrorCode status = U_ZERO_ERROR;
  if (!form || !IsUtf8(name)) return std::string(name);
  std::string result;
  return form->normalize(icu::UnicodeString::fromUTF8(name), status).toUTF8String(result);
}

// A code page of one byte per character. The first 128 characters are always ASCII here, since ICU's tables
// for 437 and 850 exchange three control characters.
struct SingleBytePage {
  std::array<char32_t, 256> characters;
  std::vector<std::pair<char32_t, unsigned char>> bytes;  // of the upper half, in the characters' order
};

std::string ConverterName(int codePage) {
  if (codePage >= 1250 && codePage <= 1258) return "windows-" + std::to_string(codePage);
  if (codePage >= 28591 && codePage <= 28605) return "iso-8859-" + std::to_string(codePage - 28590);
  if (codePage == 20866) return "koi8-r";
  if (codePage == 21866) return "koi8-u";
  if (codePage == kEucJp) return "euc-jp";
  if (codePage == 874 || codePage == 932 || codePage == 936 || codePage == 949 || codePage == 950)
    return "windows-" + std::to_string(codePage);
  return "ibm-" + std::to_string(codePage);
}

using Converter = std::unique_ptr<UConverter, decltype(&ucnv_close)>;

Converter OpenConverter(int codePage) {
  UErrorCode status = U_ZERO_ERROR;
  Converter converter(ucnv_open(ConverterName(codePage).c_str(), &status), &ucnv_close);
  if (U_SUCCESS(status)) return converter;
  status = U_ZERO_ERROR;
  return Converter(ucnv_open("windows-1252", &status), &ucnv_close);
}

std::unique_ptr<const SingleBytePage> MakeSingleBytePage(int codePage) {
  Converter converter = OpenConverter(codePage);
  if (ucnv_getMaxCharSize(converter.get()) != 1) return nullptr;
  auto page = std::make_unique<SingleBytePage>();
  for (int byte = 0; byte < 256; ++byte) {
    if (byte < 128) {
      page->characters[byte] = static_cast<char32_t>(byte);
      continue;
    }
    char source = static_cast<char>(byte);
    UChar units[4];
    UErrorCode status = U_ZERO_ERROR;
    int32_t count = ucnv_toUChars(converter.get(), units, 4, &source, 1, &status);
    page->characters[byte] = U_SUCCESS(status) && count == 1 ? units[0] : kReplacement;
    if (page->characters[byte] != kReplacement) page->bytes.emplace_back(page->characters[byte], byte);
  }
  std::sort(page->bytes.begin(), page->bytes.end());
  return page;
}

// The table of a code page, null for one of several bytes per character. Made once, kept for good.
const SingleBytePage* SingleByte(int codePage) {
  static std::mutex mutex;
  static std::map<int, std::unique_ptr<const SingleBytePage>> pages;
  std::lock_guard lock(mutex);
  auto found = pages.find(codePage);
  if (found == pages.end()) found = pages.emplace(codePage, MakeSingleBytePage(codePage)).first;
  return found->second.get();
}

std::string DecodeUtf16(std::string_view bytes, bool bigEndian) {
  std::string result;
  result.reserve(bytes.size());
  auto unit = [&](std::size_t at) {
    auto first = static_cast<unsigned char>(bytes[at]), second = static_cast<unsigned char>(bytes[at + 1]);
    return static_cast<char32_t>(bigEndian ? first << 8 | second : second << 8 | first);
  };
  std::size_t at = 0;
  for (; at + 2 <= bytes.size(); at += 2) {
    char32_t c = unit(at);
    if (U16_IS_LEAD(c) && at + 4 <= bytes.size() && U16_IS_TRAIL(unit(at + 2))) {
      c = U16_GET_SUPPLEMENTARY(c, unit(at + 2));
      at += 2;
    }
    AppendCharacter(result, U_IS_SURROGATE(c) ? kReplacement : c);
  }
  if (at < bytes.size()) AppendCharacter(result, kReplacement);
  return result;
}

std::string EncodeUtf16(std::string_view text, bool bigEndian, bool& lossy) {
  std::string result;
  result.reserve(text.size() * 2);
  auto append = [&](unsigned unit) {
    char low = static_cast<char>(unit), high = static_cast<char>(unit >> 8);
    result += bigEndian ? high : low;
    result += bigEndian ? low : high;
  };
  for (std::size_t at = 0; at < text.size();) {
    char32_t c = NextCharacter(text, at);
    if (U_IS_SURROGATE(c)) {
      lossy = true;
      c = kReplacement;
    }
    if (c > 0xFFFF) {
      append(U16_LEAD(c));
      append(U16_TRAIL(c));
    } else {
      append(c);
    }
  }
  return result;
}

std::string EncodeSingleByte(std::string_view text, const SingleBytePage& page, bool& lossy) {
  std::string result;
  result.reserve(text.size());
  for (std::size_t at = 0; at < text.size();) {
    char32_t c = NextCharacter(text, at);
    auto found = std::lower_bound(page.bytes.begin(), page.bytes.end(), std::pair(c, (unsigned char)0));
    if (c < 0x80) {
      result += static_cast<char>(c);
    } else if (found != page.bytes.end() && found->first == c) {
      result += static_cast<char>(found->second);
    } else {
      result += '?';
      lossy = true;
    }
  }
  return result;
}

// Encodes one character at a time, so that each one that the code page lacks becomes one "?" and sets
// `lossy`.
std::string EncodeMultiByte(std::string_view text, int codePage, bool& lossy) {
  Converter converter = OpenConverter(codePage);
  UErrorCode status = U_ZERO_ERROR;
  ucnv_setFromUCallBack(converter.get(), UCNV_FROM_U_CALLBACK_STOP, nullptr, nullptr, nullptr, &status);
  std::string result;
  for (std::size_t at = 0; at < text.size();) {
    char32_t c = NextCharacter(text, at);
    UChar units[2];
    int32_t count = 0;
    U16_APPEND_UNSAFE(units, count, c);
    char bytes[8];
    status = U_ZERO_ERROR;
    int32_t length = ucnv_fromUChars(converter.get(), bytes, sizeof bytes, units, count, &status);
    if (U_SUCCESS(status) && !U_IS_SURROGATE(c)) {
      result.append(bytes, length);
    } else {
      result += '?';
      lossy = true;
    }
  }
  return result;
}

// What stands between the first two fields of a date or time pattern ("dd.MM.yy", "h:mm a"): its first
// character that can be seen.
std::string SeparatorOf(const icu::UnicodeString& pattern, const char* fallback) {
  std::string text;
  pattern.toUTF8String(text);
  bool field = false;
  for (std::size_t at = 0; at < text.size();) {
    char32_t c = NextCharacter(text, at);
    if (c < 0x80 && (IsAsciiLower(static_cast<char>(c)) || IsAsciiUpper(static_cast<char>(c)))) {
      field = true;
    } else if (field && c != '\'' && !u_isUWhiteSpace(c) && u_charType(c) != U_FORMAT_CHAR) {
      std::string separator;
      AppendCharacter(separator, c);
      return separator;
    }
  }
  return fallback;
}

icu::UnicodeString PatternOf(icu::DateFormat* format) {
  std::unique_ptr<icu::DateFormat> owner(format);
  icu::UnicodeString pattern;
  if (auto* simple = dynamic_cast<icu::SimpleDateFormat*>(format)) simple->toPattern(pattern);
  return pattern;
}

DateOrder OrderOf(const icu::UnicodeString& pattern) {
  for (int32_t at = 0; at < pattern.length(); ++at) {
    if (pattern[at] == 'M' || pattern[at] == 'L') return DateOrder::MonthDayYear;
    if (pattern[at] == 'd') return DateOrder::DayMonthYear;
    if (pattern[at] == 'y') break;
  }
  return DateOrder::YearMonthDay;
}

Locale ReadLocale() {
  Locale locale;
  UErrorCode status = U_ZERO_ERROR;
  icu::DecimalFormatSymbols symbols(LocaleFor("LC_NUMERIC"), status);
  symbols.getSymbol(icu::DecimalFormatSymbols::kGroupingSeparatorSymbol).toUTF8String(locale.thousands);
  symbols.getSymbol(icu::DecimalFormatSymbols::kDecimalSeparatorSymbol).toUTF8String(locale.decimal);
  icu::Locale times = LocaleFor("LC_TIME");
  icu::UnicodeString date = PatternOf(icu::DateFormat::createDateInstance(icu::DateFormat::kShort, times));
  icu::UnicodeString time = PatternOf(icu::DateFormat::createTimeInstance(icu::DateFormat::kShort, times));
  locale.dateOrder = OrderOf(date);
  locale.dateSeparator = SeparatorOf(date, ".");
  locale.timeSeparator = SeparatorOf(time, ":");
  status = U_ZERO_ERROR;
  locale.codePages = CodePagesOf(LocaleName("LC_CTYPE"));
  locale.inches = ulocdata_getMeasurementSystem(LocaleFor("LC_MEASUREMENT").getName(), &status) == UMS_US;
  return locale;
}

Locale& CurrentLocale() {
  static Locale locale = ReadLocale();
  return locale;
}

}  // namespace

std::string SortKey(std::string_view name) {
  constexpr std::size_t kUsual = 256;  // longer ones take memory of their own
  char16_t usual[kUsual];
  std::vector<char16_t> large(name.size() > kUsual ? name.size() : 0);
  char16_t* units = large.empty() ? usual : large.data();
  const auto count = static_cast<int32_t>(WithoutLightMarks(name, units));
  uint8_t buffer[2 * kUsual];
  const int32_t length = NameCollator().getSortKey(units, count, buffer, sizeof buffer);
  std::string key;
  key.reserve(length + name.size());
  if (length <= static_cast<int32_t>(sizeof buffer)) {
    key.assign(reinterpret_cast<const char*>(buffer), length);
  } else {
    key.resize(length);
    NameCollator().getSortKey(units, count, reinterpret_cast<uint8_t*>(key.data()), length);
  }
  AppendFolded(key, name);  // the key ends in a zero byte, so the folded name only decides last
  return key;
}

char32_t FoldCase(char32_t c) {
  c = Typed(c);
  if (c < 0x80) return c >= 'A' && c <= 'Z' ? c + 32 : c;
  return static_cast<char32_t>(u_foldCase(static_cast<UChar32>(c), U_FOLD_CASE_DEFAULT));
}

std::string FoldCase(std::string_view name) {
  std::string result;
  result.reserve(name.size());
  AppendFolded(result, name);
  return result;
}

std::string Decomposed(std::string_view name) {
  UErrorCode status = U_ZERO_ERROR;
  return Normalized(name, icu::Normalizer2::getNFDInstance(status));
}

std::string Composed(std::string_view name) {
  if (AsciiLength(name) == name.size()) return std::string(name);
  UErrorCode status = U_ZERO_ERROR;
  return Normalized(name, icu::Normalizer2::getNFCInstance(status));
}

std::string Lower(std::string_view name) {
  return MapCharacters(name, [](char32_t c) { return static_cast<char32_t>(u_tolower(c)); });
}

std::string Upper(std::string_view name) {
  return MapCharacters(name, [](char32_t c) { return static_cast<char32_t>(u_toupper(c)); });
}

bool IsWordCharacter(char32_t c) {
  return c == '_' || u_isalnum(c) ||
         (U_GET_GC_MASK(c) & U_GC_M_MASK);  // an accent of its own goes with its letter
}

bool LooksLikeDot(char32_t c) {
  if (c < 0x80) return c == '.';
  const auto character = static_cast<UChar32>(c);
  if (u_hasBinaryProperty(character, UCHAR_S_TERM)) return true;
  UErrorCode status = U_ZERO_ERROR;
  static USpoofChecker* const checker = uspoof_open(&status);
  icu::UnicodeString looks;  // the same text for all characters that look alike
  if (U_SUCCESS(status)) uspoof_getSkeletonUnicodeString(checker, 0, character, looks, &status);
  constexpr char16_t kMiddleDot = 0xB7;
  return looks.indexOf(u'.') >= 0 || looks.indexOf(kMiddleDot) >= 0;
}

bool IsUtf8(std::string_view bytes) {
  for (std::size_t at = AsciiLength(bytes); at < bytes.size(); at += AsciiLength(bytes.substr(at)))
    if (U_IS_SURROGATE(NextCharacter(bytes, at))) return false;
  return true;
}

std::string Decode(std::string_view bytes, int codePage) {
  if (codePage == 1200 || codePage == 1201) return DecodeUtf16(bytes, codePage == 1201);
  if (codePage == 65001)
    return MapCharacters(bytes, [](char32_t c) { return U_IS_SURROGATE(c) ? kReplacement : c; });
  if (AsciiLength(bytes) == bytes.size()) return std::string(bytes);
  std::string result;
  if (const SingleBytePage* page = SingleByte(codePage)) {
    result.reserve(bytes.size() + bytes.size() / 2);
    for (char byte : bytes) AppendCharacter(result, page->characters[static_cast<unsigned char>(byte)]);
    return result;
  }
  // Not by UnicodeString's constructor for converters: it never returns (ICU 72) when only the last character
  // does not fit, as in BOCU-1, which an RTF file may ask for.
  const Converter converter = OpenConverter(codePage);
  std::u16string units(bytes.size() + 1, u'\0');
  const auto convert = [&] {
    UErrorCode status = U_ZERO_ERROR;
    return ucnv_toUChars(converter.get(), units.data(), static_cast<int32_t>(units.size()), bytes.data(),
                         static_cast<int32_t>(bytes.size()), &status);
  };
  const int32_t length = convert();  // also of what does not fit
  if (static_cast<std::size_t>(length) > units.size()) {
    units.resize(length);
    convert();
  }
  icu::UnicodeString(units.data(), length).toUTF8String(result);
  return result;
}

std::string Encode(std::string_view text, int codePage, bool* lossy) {
  bool lost = false;
  std::string result;
  if (codePage == 1200 || codePage == 1201) {
    result = EncodeUtf16(text, codePage == 1201, lost);
  } else if (codePage == 65001 || AsciiLength(text) == text.size()) {
    result = text;
  } else if (const SingleBytePage* page = SingleByte(codePage)) {
    result = EncodeSingleByte(text, *page, lost);
  } else {
    result = EncodeMultiByte(text, codePage, lost);
  }
  if (lossy) *lossy = lost;
  return result;
}

std::string TextFromFile(std::string_view bytes, int codePage) {
  if (bytes.starts_with("\xEF\xBB\xBF")) bytes.remove_prefix(3);
  return IsUtf8(bytes) ? std::string(bytes)
                       : Decode(bytes, codePage ? codePage : UserLocale().codePages.ansi);
}

int CodePageNamed(std::string_view charset) {
  static const std::map<std::string, int> kPages = [] {
    std::map<std::string, int> pages = {
        {"utf-8", kUtf8},     {"utf8", kUtf8},      {"us-ascii", 1252},
        {"latin1", 1252},     {"iso-8859-1", 1252}, {"iso-8859-9", 1254},
        {"iso-8859-11", 874}, {"tis-620", 874},     {"iso-8859-8-i", 28598},
        {"koi8-r", 20866},    {"koi8-u", 21866},    {"ibm866", 866},
        {"cp866", 866},       {"shift_jis", 932},   {"shift-jis", 932},
        {"sjis", 932},        {"x-sjis", 932},      {"windows-31j", 932},
        {"euc-jp", kEucJp},   {"gb2312", 936},      {"gbk", 936},
        {"gb18030", 936},     {"euc-kr", 949},      {"ks_c_5601-1987", 949},
        {"big5", 950},        {"big5-hkscs", 950},
    };
    for (const int part : {2, 3, 4, 5, 6, 7, 8, 10, 13, 14, 15})
      pages["iso-8859-" + std::to_string(part)] = 28590 + part;
    for (int page = 1250; page <= 1258; ++page)
      for (const char* family : {"windows-", "cp"}) pages[family + std::to_string(page)] = page;
    return pages;
  }();
  const auto found = kPages.find(Lower(charset));
  return found == kPages.end() ? 0 : found->second;
}

CodePages CodePagesOf(std::string_view locale) {
  struct Row {
    std::string_view languages;
    CodePages pages;
  };
  static constexpr Row kRows[] = {
      {"be bg kk ky mk mn ru tg tt uk", {1251, 866}},
      {"sr", {1251, 855}},
      {"bs cs hr hu pl ro sk sl sq", {1250, 852}},
      {"el", {1253, 737}},
      {"az tr", {1254, 857}},
      {"he iw yi", {1255, 862}},
      {"ar fa ps ug ur", {1256, 720}},
      {"et lt lv", {1257, 775}},
      {"vi", {1258, 1258}},
      {"th", {874, 874}},
      {"ja", {932, 932}},
      {"ko", {949, 949}},
  };
  const auto names = [&](std::string_view part) { return locale.find(part) != locale.npos; };
  const std::string_view language = locale.substr(0, locale.find_first_of("_-.@"));
  if (language == "zh") {
    const bool traditional = names("TW") || names("HK") || names("MO") || names("Hant");
    return traditional ? CodePages{950, 950} : CodePages{936, 936};
  }
  if (language == "sr" && (names("latin") || names("Latn"))) return {1250, 852};
  for (const Row& row : kRows)
    if (language.size() == 2 && row.languages.find(language) != row.languages.npos) return row.pages;
  return {};
}

std::optional<std::string> HostToAscii(std::string_view host) {
  if (host.size() > 1000) return std::nullopt;
  UErrorCode status = U_ZERO_ERROR;
  std::unique_ptr<UIDNA, decltype(&uidna_close)> idna(uidna_openUTS46(UIDNA_DEFAULT, &status), &uidna_close);
  UIDNAInfo info = UIDNA_INFO_INITIALIZER;
  char ascii[1024];
  int32_t length = uidna_nameToASCII_UTF8(idna.get(), host.data(), static_cast<int32_t>(host.size()), ascii,
                                          sizeof ascii, &info, &status);
  // These are errors by the letter of IDNA only: servers have such names, and DNS finds them.
  constexpr uint32_t kAllowed = UIDNA_ERROR_EMPTY_LABEL | UIDNA_ERROR_LEADING_HYPHEN |
                                UIDNA_ERROR_TRAILING_HYPHEN | UIDNA_ERROR_HYPHEN_3_4;
  if (U_FAILURE(status) || (info.errors & ~kAllowed)) return std::nullopt;
  return std::string(ascii, length);
}

char32_t NextCharacter(std::string_view text, std::size_t& position) {
  const auto* bytes = reinterpret_cast<const uint8_t*>(text.data());
  const std::size_t start = position++;
  if (bytes[start] < 0x80) return bytes[start];
  std::size_t next = start;
  UChar32 c;
  U8_NEXT(bytes, next, text.size(), c);
  if (c < 0) return 0xDC00 + bytes[start];
  position = next;
  return static_cast<char32_t>(c);
}

void AppendCharacter(std::string& text, char32_t c) {
  if (c < 0x80 || (c >= 0xDC80 && c <= 0xDCFF)) {
    text += static_cast<char>(c);
    return;
  }
  char bytes[4];
  int32_t length = 0;
  U8_APPEND_UNSAFE(bytes, length, c);
  text.append(bytes, length);
}

std::size_t CharacterCount(std::string_view text) {
  std::size_t count = 0;
  for (std::size_t at = 0; at < text.size(); ++count) NextCharacter(text, at);
  return count;
}

std::string_view FirstCharacters(std::string_view text, std::size_t count) {
  std::size_t at = 0;
  while (at < text.size() && count-- > 0) NextCharacter(text, at);
  return text.substr(0, at);
}

const Locale& UserLocale() {
  return CurrentLocale();
}

void SetLocaleForTests(const Locale& locale) {
  CurrentLocale() = locale;
}
