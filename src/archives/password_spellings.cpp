#include "archives/password_spellings.h"

#include <algorithm>

#include "foundation/text/charset.h"
#include "platform/unicode.h"

namespace archives {

std::vector<std::string> PasswordSpellings(const std::string& password) {
  std::vector<std::string> spellings = {password};
  for (const int codePage : {AnsiCodePage(), OemCodePage()}) {
    bool lossy = false;
    std::string bytes = Encode(password, codePage, &lossy);
    if (!lossy && std::ranges::find(spellings, bytes) == spellings.end())
      spellings.push_back(std::move(bytes));
  }
  return spellings;
}

}  // namespace archives
