// Files that were dropped before they had a path: attachments, downloads, members of an archive. The other
// program writes them itself, into a work folder that it is told.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "foundation/work/progress.h"

// Where the program shall write the file that it calls `name`. Whatever the name says, it lies right in
// `folder`. "": it is no name.
std::string PathForArriving(const std::string& folder, std::string_view name);

// Everything that lies in `folder` once nobody writes there any more. Some programs only begin to write after
// the drop, and archive managers write all that was dragged, under names that they have not told. None when
// `progress` was cancelled.
std::vector<std::string> WaitForArriving(const std::string& folder, Progress& progress);
