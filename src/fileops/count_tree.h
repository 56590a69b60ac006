// Counts the files in folder trees and adds up their sizes: before a copy or a delete, and for "Occupied
// space".
#pragma once

#include <cstdint>
#include <functional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "fileops/entry_filter.h"

struct TreeSum {
  std::int64_t size = 0;
  int files = 0, folders = 0;
  std::int64_t usedOnSource = 0, neededOnTarget = 0;  // bytes in whole clusters
};

struct CountOptions {
  const EntryFilter* filter = nullptr;
  std::int64_t sourceCluster = 0, targetCluster = 0;  // 0: not known
  bool oneLevel = false;                              // without the subfolders
  bool filesOnly = false;                             // count files without their sizes, which is much faster
  std::stop_token stop = {};
};

// Adds the contents of the folder to `sum`, not the folder itself. Links count as a file or an empty folder
// and are not entered. False when it was stopped.
bool CountDirTree(std::string_view folder, const CountOptions& options, TreeSum& sum);
// The same for entries of one folder, each with its contents. `known` gets one number for each entry: the
// size of a folder that was counted completely, else -1.
bool CountEntries(std::string_view folder, const std::vector<FileData>& entries, const CountOptions& options,
                  TreeSum& sum, std::vector<std::int64_t>* known = nullptr);

// The lines of the box that shows occupied space.
std::string FormatOccupiedSpaceText(const TreeSum& sum, std::int64_t sourceCluster,
                                    std::int64_t targetCluster);
std::string DriveSpaceText(std::string_view path);  // "" when the volume does not tell
