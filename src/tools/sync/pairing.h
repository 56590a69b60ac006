// Finds the pairs in two listed trees and proposes a direction for each row. It works on the listings alone.
#pragma once

#include <functional>
#include <string>
#include <unordered_set>
#include <vector>

#include "tools/sync/sync_row.h"

namespace tools {

// One folder as a side has listed it. What could not be listed may exist, so it never counts as missing.
struct ListedFolder {
  std::string name = {};
  std::vector<SyncFile> files = {};  // by their last parts
  std::vector<ListedFolder> folders = {};
  std::vector<std::string> links = {};     // to folders; their contents are not listed
  std::vector<std::string> unlisted = {};  // pipes, devices, remote links, the other base
  bool complete = true;                    // false: the listing broke off, or the folder could not be read
  bool withDotNames = true;                // false: a server that never lists them
  std::uint64_t volume = 0, inode = 0;     // of a local one
};

struct PairingRules {
  bool ignoreDates = false, oneHourDif = false, asymmetric = false;
  bool byContent = false;  // pairs of one size and date wait for their comparison
  // Names in the bases; none: all. Their partners count too.
  std::unordered_set<std::string> selected = {};
};

using LookForLeftover = std::function<Leftover(const SyncRow& pair, Side newer)>;

// Folder by folder: exact names first, then what is left ignoring case and how accents are stored, where that
// is one on each side.
std::vector<SyncRow> PairTrees(ListedFolder left, ListedFolder right, const PairingRules& rules,
                               const LookForLeftover& look = {});

}  // namespace tools
