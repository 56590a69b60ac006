// Finds the duplicates among the hits of a search. Users delete files by this list, so files count as equal
// only when both were read to their end, and a link is never listed as a duplicate of its file.
#pragma once

#include <vector>

#include "foundation/work/progress.h"
#include "panels/model/search_options.h"
#include "tools/find/hit.h"

namespace tools {

// Group by group; the last hit of each has flag::kGroupEnd.
std::vector<Hit> FindDuplicates(std::vector<Hit> hits, const SearchOptions::Duplicates& same,
                                Progress& progress, int helpers);

}  // namespace tools
