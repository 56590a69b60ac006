#include "mainwin/config/languages.h"

#include <algorithm>

#include "foundation/language_file.h"
#include "foundation/text/name_order.h"
#include "foundation/text/path_text.h"
#include "platform/ascii.h"
#include "platform/files/entry.h"
#include "platform/files/folders.h"
#include "platform/paths.h"

namespace config {

std::string Language::MenuFile() const {
  return file.empty() ? file : file.substr(0, file.rfind('.')) + ".mnu";
}

std::vector<Language> Languages(const std::string& folder, int fontCharset) {
  std::vector<Language> languages{{" English", ""}};
  DirReader reader;
  if (reader.Open(folder, true) != 0) return languages;
  for (Entry entry; reader.Next(entry) == 0;) {
    if (!StartsWithNoCase(entry.name, "qvan_") || !HasExt(entry.name, "lng")) continue;
    if (const auto title = LanguageTitle(AddBackslash(folder) + entry.name, fontCharset))
      languages.push_back({*title + " (" + DisplayName(entry.name) + ")", entry.name});
  }
  std::sort(languages.begin() + 1, languages.end(),
            [](const Language& a, const Language& b) { return CompareNames(a.title, b.title) < 0; });
  return languages;
}

int FindLanguage(const std::vector<Language>& languages, std::string_view languageIni) {
  const std::string_view name = NameOf(languageIni);
  auto found = std::ranges::find(languages, name, &Language::file);
  if (found == languages.end())
    found =
        std::ranges::find_if(languages, [&](const Language& each) { return SameNoCase(each.file, name); });
  return found == languages.end() ? 0 : static_cast<int>(found - languages.begin());
}

}  // namespace config
