// Makes new folders from what the user types for a panel.
#pragma once

#include <string>
#include <string_view>

#include "platform/errors.h"

struct NewFolder {
  IoError error = 0;
  std::string path;          // full
  std::string changed = {};  // the folder that got a new one, maybe only the first of a chain; "": none did
};
// `name` lies in `base`, unless it is a full path, and may name several folders, one in the other. The caches
// of folder trees are told.
NewFolder MakeFolderAt(std::string_view base, std::string_view name);
std::string NotMadeText(std::string_view name, IoError error);  // for the user
