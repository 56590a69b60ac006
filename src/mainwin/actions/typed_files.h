// "copy", "ren" and "del" below the panels: what they work on, and where it goes. The engines of F5, F6 and
// F8 do the work, so they ask what those ask.
#pragma once

#include <string>
#include <string_view>

#include "commands/file_keys.h"
#include "panels/model/side.h"

struct TypedFiles {
  FileOrder order;
  std::string missing = {};  // the first file that is not there; then nothing is done
  IoError error = 0;
};
// `folder` is where the names count from, `other` the folder of the other panel. Looks at the disk.
TypedFiles FindTypedFiles(std::string_view command, std::string_view words, const std::string& folder,
                          const std::string& other);
