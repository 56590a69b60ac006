#include <algorithm>

#include "foundation/language_file.h"
#include "foundation/text/charset.h"
#include "foundation/text/program_variables.h"
#include "foundation/texts.h"
#include "platform/files/contents.h"
#include "platform/unicode.h"

namespace {

constexpr int kFirstFormText = 4000;  // a control without a text would be of no use: the English one stays

int CodePageOf(int fontCharset) {
  constexpr int kVietnamese = 163, kOem = 255;
  if (fontCharset == kVietnamese) return 1258;
  if (fontCharset == kOem) return OemCodePage();
  const int codePage = CharsetToCodePage(fontCharset);
  return codePage ? codePage : AnsiCodePage();
}

std::string LanguagePath(std::string_view languageIni) {
  std::string path = ExpandPercentVars(languageIni);
  return path.find_first_of("\\/") == path.npos ? LanguageFolder() + path : path;
}

bool IsAscii(std::string_view bytes) {
  return std::all_of(bytes.begin(), bytes.end(), [](char c) { return static_cast<signed char>(c) >= 0; });
}

// The texts of one file: UTF-8 where all of it is, else in the code page of the font.
class TextDecoder {
 public:
  TextDecoder(std::string_view file, int fontCharset)
      : utf8_(!IsAscii(file) && IsUtf8(file)), codePage_(CodePageOf(fontCharset)) {}
  std::string operator()(std::string_view text) const {
    const bool asItStands = IsAscii(text) || (utf8_ && IsUtf8(text));
    return ReplaceOldProductName(asItStands ? std::string(text) : Decode(text, codePage_));
  }

 private:
  bool utf8_;
  int codePage_;
};

std::string ReadLanguageBytes(std::string_view languageIni) {
  std::string bytes;
  if (languageIni.empty() || ReadContents(LanguagePath(languageIni), bytes) != 0) bytes.clear();
  if (bytes.starts_with("\xEF\xBB\xBF")) bytes.erase(0, 3);
  return bytes;
}

}  // namespace

std::string LanguageFolder() {
  return GetProgramDir() + "language\\";
}

std::optional<std::string> LanguageTitle(std::string_view languageIni, int fontCharset) {
  constexpr std::size_t kLongest = 258;
  const std::string bytes = ReadLanguageBytes(languageIni);
  const std::size_t end = bytes.find_first_of("\r\n");
  if (end > kLongest) return std::nullopt;
  return TextDecoder(bytes, fontCharset)(bytes.substr(0, end));
}

void LoadLanguageFile(std::string_view languageIni, int fontCharset) {
  const std::string bytes = ReadLanguageBytes(languageIni);
  const LanguageFile file(bytes);
  const TextDecoder decode(bytes, fontCharset);
  std::unordered_map<int, std::string> texts;
  for (auto& [id, text] : file.Texts())
    if (!text.empty() || id < kFirstFormText) texts[id] = decode(text);
  SetLanguage(std::move(texts), file.RightToLeft());
}
