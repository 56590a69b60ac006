// Which of the hits of a search have a twin. Users delete by this list: equal contents are claimed only for
// what was read to its end, and a link is never the twin of its file.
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
