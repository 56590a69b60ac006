// New folders, as users type them for a panel.
#pragma once

#include <string>
#include <string_view>

#include "platform/errors.h"

struct NewFolder {
  IoError error = 0;
  std::string path;          // full
  std::string changed = {};  // the folder that got a new one, maybe only the first of a chain; "": none did
};
// `name` counts from `base`; it may be a chain of folders or a path of its own. The caches of folder trees
// hear of it.
NewFolder MakeFolderAt(std::string_view base, std::string_view name);
std::string NotMadeText(std::string_view name, IoError error);  // for the user
