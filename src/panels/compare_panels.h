// Compares the lists of the two panels by name, date and size. No file is read, and folders are not entered.
#pragma once

#include <vector>

#include "panels/model/file_collection.h"

// What an entry is beside the one of the same name in the other list.
enum class Verdict {
  NewerOrMissing,  // newer, or the other list has none
  NotNewer,        // older, or just as old with another size; all folders
  Equal,           // the same date and size
};

// One verdict for each entry of `list`, in its order.
std::vector<Verdict> CompareWith(const tfilecollection& list, const tfilecollection& other);

void CompareDirsSelect();     // selects on both sides what is newer or missing on the other one
void CompareDirsHideEqual();  // also hides the equal files, until the panels are read again
