#include "tools/find/search_rules.h"

#include "foundation/text/short_text.h"
#include "platform/paths.h"

namespace tools {

SearchOptions Reconciled(const SearchOptions& before, SearchOptions now) {
  if (now.dates && !before.dates) now.age.reset();
  if (now.age && !before.age) now.dates.reset();
  if (now.unicodeText && !before.unicodeText) now.oemText = now.textIsRegex = false;
  if (now.oemText || now.textIsRegex) now.unicodeText = false;

  auto& same = now.duplicates;
  if (!same.sameSize && before.duplicates.sameSize) {
    same.sameContents = false;
    same.sameName = true;
  }
  if (!same.sameName || same.sameContents) same.sameSize = true;
  return now;
}

std::string DescribeSearch(const SearchOptions& options) {
  std::string text = AddQuotes(options.searchFor.empty() ? "*.*" : DisplayName(options.searchFor));
  if (!options.searchIn.empty()) text += " in " + AddQuotes(DisplayName(options.searchIn));
  if (!options.text.empty()) text += ", text " + AddQuotes(options.text);
  return text;
}

}  // namespace tools
