// Compares two trees, in a worker: first by names, sizes and dates, then by contents where that was asked
// for.
//
//   std::optional<TreeComparison> comparison = CompareDirectories(request, progress, host);
//   if (comparison) CompareContents(*comparison, progress);
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "tools/sync/sync_side.h"

namespace tools {

struct SyncRequest {
  std::array<std::string, 2> paths = {};  // by Side, as typed
  std::string masks = {};
  bool subfolders = false;
  PairingRules rules = {};
  double hourOffset = 0;
};

// The request is kept: the run goes by it, whatever the window's fields say by then.
struct TreeComparison {
  SyncRequest request = {};
  std::array<std::shared_ptr<SyncSide>, 2> sides = {};
  std::vector<SyncRow> rows = {};
  SeenFolders places = {};  // of both sides, as they were listed
  FileTime begun = 0;

  bool HasRemoteSide() const { return sides[kLeft]->IsRemote() || sides[kRight]->IsRemote(); }
};

std::string HoursText(double hours);  // "-3.5"

// std::nullopt: the user has cancelled, or was told why these two cannot be compared.
std::optional<TreeComparison> CompareDirectories(const SyncRequest& request, Progress& progress,
                                                 OperationHost& host);
// Compares the pairs whose state is NotCompared. Those that cannot be read stay so, as does the rest after a
// cancel. `judged` is called for each row, from the first to the last.
void CompareContents(TreeComparison& comparison, Progress& progress,
                     const std::function<void(std::size_t row)>& judged = {});

void TellUnsupportedPair(OperationHost& host);

}  // namespace tools
