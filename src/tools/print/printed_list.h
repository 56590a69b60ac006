// A list as it goes to paper: plain rows in their order.
#pragma once

#include <stop_token>
#include <string>
#include <vector>

#include "panels/model/file_collection.h"
#include "panels/tree/tree_row.h"
#include "tools/sync/sync_row.h"

namespace tools {

enum class PrintKind { Brief, Full, Tree, Synchronized };

struct PrintedList {
  std::string title;
  PrintKind kind = PrintKind::Brief;
  std::vector<FileData> entries = {};  // flag::kHeading marks lines that are no entries
  std::vector<TreeRow> tree = {};      // of a tree, one for each entry
  std::vector<SyncRow> pairs = {};     // of a comparison, in place of entries

  std::size_t Count() const { return kind == PrintKind::Synchronized ? pairs.size() : entries.size(); }
};

void AppendSizeLine(std::vector<FileData>& entries);  // "12 k in 3 files"; nothing without files

struct SubfolderListing {
  std::string folder;             // that names count from, with its backslash
  std::vector<FileData> entries;  // the selection
  ListOrder order = {};
  int levels = 1;
  std::string fileType = {};
};
// The files of the selection, then a block for each folder. When stopped, only what was read so far.
std::vector<FileData> ExpandSubdirLevels(const SubfolderListing& listing, const std::stop_token& stop = {});

}  // namespace tools
