// Copies and deletes as the rows of a comparison say, in a worker. The caller ends the operation:
//
//   Operation operation(host, progress);
//   Synchronize(comparison, rows, choices, operation);
//   operation.Finish();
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
  bool invertsTrash = false;  // Shift was held: deletes for good where the trash is the rule, or the reverse
  char transferMode = 'I';    // of FTP: I binary, A text, X by the file's name
  bool lowerCase = false;
};

// The steps in their order: ToRight and ToLeft are copies.
std::vector<Direction> StepsOfRun(const SyncChoices& choices, PlaceKind right);

// Only the rows with these indexes take part. False: it has ended early.
// Where the time zone of a server was wrong, it is put right in the request, and nothing is done.
bool Synchronize(TreeComparison& comparison, std::span<const int> rows, const SyncChoices& choices,
                 Operation& operation);
// Deletes the files that those rows have on that side, after a question. False: the user has stopped it.
bool DeleteSideFiles(const TreeComparison& comparison, std::span<const int> rows, Side side,
                     bool invertsTrash, Operation& operation);

}  // namespace tools
