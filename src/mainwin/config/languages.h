// The languages that the user can choose from.
#pragma once

#include <string>
#include <vector>

namespace config {

struct Language {
  std::string title;             // "Deutsch (qvan_deu.lng)"
  std::string file;              // "" for the built-in texts
  std::string MenuFile() const;  // that goes with it
};

// English, then those of the files qvan_*.lng in `folder` by their titles.
std::vector<Language> Languages(const std::string& folder, int fontCharset);
// Its place in the list; that of English when it is not there.
int FindLanguage(const std::vector<Language>& languages, std::string_view languageIni);

}  // namespace config
