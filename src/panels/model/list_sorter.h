// Sorting for tfilecollection. Each entry gets its sort key once for each sort, and only when the comparison
// comes to it: keys of names cost the most.
#pragma once

#include "panels/model/file_collection.h"

// Sorts `items`, whose present order is that of their insertion. Entries that compare equal stand in the
// order of insertion, with `tiesByName` in that of their names' bytes.
//
// A sort by name notes each entry's place in NameRank, which makes the next sorts quick. `ranks` remembers by
// which order of names that was; set it to kNoRanks after entries were added.
constexpr int kNoRanks = -1;
void SortFileItems(std::vector<FileItemPtr>& items, const ListOrder& order, bool tiesByName, int& ranks);
// -1, 0, 1; 0 for entries that the order treats alike.
int CompareFileItems(const tfileitem& a, const tfileitem& b, const ListOrder& order);
// Which of two entries that compare equal stands first.
bool NewestFirst(const ListOrder& order);
