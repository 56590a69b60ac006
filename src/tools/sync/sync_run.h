// Carrying out what the rows of a comparison say, in a worker. Whoever made the operation calls its Finish.
#pragma once

#include <array>
#include <span>
#include <string>
#include <vector>

#include "tools/sync/sync_compare.h"

namespace tools {

struct SyncChoices {
  std::array<bool, 2> copyFrom = {true, true};  // by Side
  std::array<std::string, 2> targets = {};      // by the side that receives, as typed; "": its base
  bool deletes = true, deletesEmptyFolders = false;
  bool confirm = true, copyAccess = false;
  bool otherWayOfDeleting = false;  // Shift was held
  char transferMode = 'I';
  bool lowerCase = false;
};

// The steps in their order. A copy is named by its direction.
std::vector<Direction> StepsOfRun(const SyncChoices& choices, PlaceKind right);

// Only the rows with these indexes take part. False: it has ended early.
bool Synchronize(const TreeComparison& comparison, std::span<const int> rows, const SyncChoices& choices,
                 Operation& operation);
// The files that those rows have on that side, after a question. False: the user has stopped it.
bool DeleteSideFiles(const TreeComparison& comparison, std::span<const int> rows, Side side, bool otherWay,
                     Operation& operation);

}  // namespace tools
