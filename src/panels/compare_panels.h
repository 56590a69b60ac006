// Compares what the two panels list, by name, date and size. Nothing is read, and folders are not entered.
#pragma once

#include <vector>

#include "panels/model/file_collection.h"

enum class Verdict { NewerOrMissing, NotNewer, Equal };

// One verdict for each entry of `list`; folders are NotNewer.
std::vector<Verdict> CompareWith(const tfilecollection& list, const tfilecollection& other);

void CompareDirsSelect();     // selects on both sides what is newer or missing on the other one
void CompareDirsHideEqual();  // also hides the equal files, until the panels are read again
