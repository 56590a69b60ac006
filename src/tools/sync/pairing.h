// Pairing and judging the files of two listed trees. Nothing here looks at a disk.
#pragma once

#include <string>
#include <unordered_set>
#include <vector>

#include "tools/sync/sync_row.h"

namespace tools {

// What a side has seen of a folder, and what it has not: that may exist, and is never taken for missing.
struct ListedFolder {
  std::string name = {};
  std::vector<SyncFile> files = {};  // by their last parts
  std::vector<ListedFolder> folders = {};
  std::vector<std::string> links = {};     // what lies behind them is not listed
  std::vector<std::string> unlisted = {};  // pipes, devices, remote links, the other base
  bool complete = true;
  bool withDotNames = true;
  std::uint64_t volume = 0, inode = 0;  // of a local one
};

struct PairingRules {
  bool ignoreDates = false, oneHourDif = false, asymmetric = false;
  bool byContent = false;  // pairs of one size and date wait for their comparison
  // Names in the bases; none: all. Their partners count too.
  std::unordered_set<std::string> selected = {};
};

// Folder by folder: exact names first, then what is left ignoring case and how accents are stored, where that
// is one on each side.
std::vector<SyncRow> PairTrees(ListedFolder left, ListedFolder right, const PairingRules& rules);

}  // namespace tools
