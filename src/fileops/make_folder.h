// New folders, as users type them for a panel.
#pragma once

#include <string>
#include <string_view>

#include "platform/errors.h"

struct NewFolder {
  IoError error = 0;
  std::string path;      // full
  bool changed = false;  // something was made, maybe only the first folders of a chain
};
// `name` counts from `base`; it may be a chain of folders or a path of its own. The caches of folder trees
// hear of it.
NewFolder MakeFolderAt(std::string_view base, std::string_view name);
std::string NotMadeText(std::string_view name, IoError error);  // for the user
