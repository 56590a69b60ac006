#include <algorithm>
#include <map>

#include "foundation/language_file.h"
#include "foundation/path_text.h"
#include "foundation/texts.h"
#include "platform/files.h"
#include "platform/unicode.h"

namespace {

int CodePageOf(int fontCharset) {
  static const std::map<int, int> codePages = {
      {128, 932},  {129, 949},  {134, 936},  {136, 950},  {161, 1253}, {162, 1254}, {163, 1258},
      {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251}, {222, 874},  {238, 1250}, {255, 850}};
  auto found = codePages.find(fontCharset);
  return found == codePages.end() ? 1252 : found->second;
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
