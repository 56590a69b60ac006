#include "panels/model/archive_ext.h"

#include <algorithm>

#include "platform/ascii.h"

namespace {

enum Use { kEntered = 1, kUpdated = 2, kTakesForeignFiles = 4, kSearched = 8, kAll = 15 };
constexpr struct {
  const char* ext;
  int uses;
} kKnown[] = {{"zip", kAll},
              {"arj", kAll},
              {"lzh", kAll},
              {"rar", kAll},
              {"uc2", kEntered | kUpdated | kTakesForeignFiles},
              {"lha", kEntered | kUpdated},
              {"ace", kEntered | kUpdated | kSearched},
              {"gz", kEntered | kSearched},
              {"tar", kEntered | kSearched},
              {"cab", kEntered | kSearched},
              {"tgz", kEntered},
              {"jar", kSearched}};

std::function<PackerAbility(std::string_view)> askPackers;

bool Has(std::string_view ext, Use use) {
  return std::ranges::any_of(
      kKnown, [&](const auto& known) { return (known.uses & use) && SameNoCase(known.ext, ext); });
}

PackerAbility Ask(std::string_view ext) {
  return askPackers && !ext.empty() ? askPackers(ext) : PackerAbility{};
}

}  // namespace

void SetPackerAbilities(std::function<PackerAbility(std::string_view ext)> ask) {
  askPackers = std::move(ask);
}

bool IsArchiveExt(std::string_view ext, bool onlyVisible) {
  if (Has(ext, kEntered)) return true;
  const PackerAbility plugin = Ask(ext);
  return plugin.known && !(onlyVisible && plugin.hidden);
}

bool IsUpdatableArchiveExt(std::string_view ext) {
  return Has(ext, kUpdated) || Ask(ext).updates;
}

bool TakesForeignFiles(std::string_view ext) {
  return Has(ext, kTakesForeignFiles);
}

bool IsSearchedArchiveExt(std::string_view ext) {
  return Has(ext, kSearched);
}
