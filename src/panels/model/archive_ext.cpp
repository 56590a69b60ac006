#include "panels/model/archive_ext.h"

#include <algorithm>

#include "platform/ascii.h"

namespace {

struct Known {
  const char* ext;
  bool updates;
};
constexpr Known kKnown[] = {{"zip", true}, {"arj", true}, {"lzh", true},  {"rar", true},
                            {"uc2", true}, {"gz", false}, {"tar", false}, {"tgz", false},
                            {"lha", true}, {"ace", true}, {"cab", false}};

std::function<PackerAbility(std::string_view)> askPackers;

const Known* Find(std::string_view ext) {
  const auto found = std::ranges::find_if(kKnown, [&](const Known& k) { return SameNoCase(k.ext, ext); });
  return found == std::end(kKnown) ? nullptr : found;
}

PackerAbility Ask(std::string_view ext) {
  return askPackers && !ext.empty() ? askPackers(ext) : PackerAbility{};
}

}  // namespace

void SetPackerAbilities(std::function<PackerAbility(std::string_view ext)> ask) {
  askPackers = std::move(ask);
}

bool IsArchiveExt(std::string_view ext, bool onlyVisible) {
  if (Find(ext)) return true;
  const PackerAbility plugin = Ask(ext);
  return plugin.known && !(onlyVisible && plugin.hidden);
}

bool IsUpdatableArchiveExt(std::string_view ext) {
  const Known* known = Find(ext);
  return (known && known->updates) || Ask(ext).updates;
}
