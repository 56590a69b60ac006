#include <algorithm>

#include "foundation/language_file.h"
#include "foundation/text/charset.h"
#include "foundation/text/path_text.h"
#include "foundation/texts.h"
#include "platform/files.h"
#include "platform/unicode.h"

namespace {

int CodePageOf(int fontCharset) {
  constexpr int kVietnamese = 163, kOem = 255;
  if (fontCharset == kVietnamese) return 1258;
  if (fontCharset == kOem) return kOemCodePage;
  const int codePage = CharsetToCodePage(fontCharset);
  return codePage ? codePage : kAnsiCodePage;
}

std::string LanguagePath(std::string_view languageIni) {
  std::string path = ExpandPercentVars(languageIni);
  return path.find('\\') == path.npos ? GetProgramDir() + "language\\" + path : path;
}

bool IsAscii(std::string_view bytes) {
  return std::all_of(bytes.begin(), bytes.end(), [](char c) { return static_cast<signed char>(c) >= 0; });
}

}  // namespace

void LoadLanguageFile(std::string_view languageIni, int fontCharset) {
  std::string bytes;
  if (languageIni.empty() || ReadContents(LanguagePath(languageIni), bytes) != 0) bytes.clear();
  if (bytes.starts_with("\xEF\xBB\xBF")) bytes.erase(0, 3);
  LanguageFile file(bytes);
  bool utf8 = !IsAscii(bytes) && IsUtf8(bytes);
  int codePage = CodePageOf(fontCharset);
  std::unordered_map<int, std::string> texts;
  for (auto& [id, text] : file.Texts()) {
    bool asItStands = IsAscii(text) || (utf8 && IsUtf8(text));
    texts[id] = ReplaceOldProductName(asItStands ? text : Decode(text, codePage));
  }
  SetLanguage(std::move(texts), file.RightToLeft());
}
