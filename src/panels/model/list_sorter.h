// The orders of tfilecollection, as keys that are made once for each sort and only where they decide.
#pragma once

#include "panels/model/file_collection.h"

// Sorts `items`, which were inserted in the order they have now. Entries that compare equal stand by their
// time of insertion, or by the bytes of their names.
//
// A sort by name leaves each entry's place in NameRank. `ranks` says by which order of names that was, for
// the sorts that follow; kNoRanks when entries have come since.
constexpr int kNoRanks = -1;
void SortFileItems(std::vector<FileItemPtr>& items, const ListOrder& order, bool tiesByName, int& ranks);
// -1, 0, 1; 0 for entries that the order treats alike.
int CompareFileItems(const tfileitem& a, const tfileitem& b, const ListOrder& order);
// Which of two entries that compare equal stands first.
bool NewestFirst(const ListOrder& order);
