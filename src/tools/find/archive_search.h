// Searching the entries of an archive, in one pass and without temporary files. Nothing is asked: entries
// that need a password or another volume match no text.
#pragma once

#include <string>
#include <vector>

#include "foundation/work/progress.h"
#include "panels/model/match_file.h"
#include "tools/find/hit.h"

namespace tools {

// Appends the hits. False: the file is no archive.
bool SearchArchiveFile(const std::string& path, const TMatchFile& matcher, Progress& progress,
                       std::vector<Hit>& hits);

}  // namespace tools
