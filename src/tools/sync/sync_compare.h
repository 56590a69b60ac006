// Comparing two trees, in a worker.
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
  int hourOffset = 0;
};

// It keeps its inputs: what follows works by these, whatever the window shows by then.
struct TreeComparison {
  SyncRequest request = {};
  std::array<std::shared_ptr<SyncSide>, 2> sides = {};
  std::vector<SyncRow> rows = {};
  SeenFolders places = {};  // of both sides, as they were listed

  bool HasRemoteSide() const { return sides[kLeft]->IsRemote() || sides[kRight]->IsRemote(); }
};

// Nothing: cancelled, or refused, which the user has been told.
std::optional<TreeComparison> CompareDirectories(const SyncRequest& request, Progress& progress,
                                                 OperationHost& host);
// Of the pairs that wait for it. Those that cannot be read, and the rest after a cancel, go on waiting.
// `judged` hears of each row in their order.
void CompareContents(TreeComparison& comparison, Progress& progress,
                     const std::function<void(std::size_t row)>& judged = {});

void TellUnsupportedPair(OperationHost& host);

}  // namespace tools
