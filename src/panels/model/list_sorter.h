// The orders of tfilecollection, as keys that are made once for each sort and only where they decide.
#pragma once

#include "panels/model/file_collection.h"

// Sorts `items`, which were inserted in the order they have now. Entries that compare equal stand by their
// time of insertion, or by the bytes of their names.
void SortFileItems(std::vector<FileItemPtr>& items, const ListOrder& order, bool tiesByName = false);
// -1, 0, 1; 0 for entries that the order treats alike.
int CompareFileItems(const tfileitem& a, const tfileitem& b, const ListOrder& order);
// Which of two entries that compare equal stands first.
bool NewestFirst(const ListOrder& order);
