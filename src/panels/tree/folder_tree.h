// The folders of one drive as the rows of an indented tree. Panels and the folder chooser show it; it reads
// no disk itself.
#pragma once

#include <cstdint>
#include <functional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/work/progress.h"
#include "panels/tree/tree_row.h"

struct Subfolder {
  std::string name;
  bool hasSubfolders = false;
};

class FolderTree {
 public:
  FolderTree() = default;
  // `root` has a final backslash. The folders are paths below it in the order of InTreeOrder.
  explicit FolderTree(std::string_view root, std::vector<std::string> folders = {});

  const std::string& Root() const { return root_; }
  int Count() const { return static_cast<int>(rows_.size()); }        // row 0 is the root
  const std::string& Path(int row) const { return rows_[row].path; }  // below the root, "" for itself
  std::string_view Name(int row) const;                               // the last part; the root's is its path
  std::string FullPath(int row) const { return root_ + rows_[row].path; }
  TreeRow Look(int row) const;  // how the row is drawn
  int Depth(int row) const { return rows_[row].depth; }
  bool IsExpanded(int row) const { return row + 1 < Count() && rows_[row + 1].depth > rows_[row].depth; }
  int End(int row) const;  // the first row behind the folder and all that is shown below it

  // The row of a path below the root, or of its nearest folder that is shown.
  int Find(std::string_view path) const;

  // Shows these below a row. Those that were there already stay expanded.
  void SetSubfolders(int row, std::vector<Subfolder> subfolders);
  bool Collapse(int row);  // false: nothing was shown below it

 private:
  struct Row {
    std::string path;
    int depth = -1;
    std::uint64_t lines = 0;
    bool hidden = false;  // it has subfolders, which are not shown
  };
  void DrawLines();

  std::string root_;
  std::vector<Row> rows_;
};

// Sorts paths so that each folder stands right before its subfolders, and adds the parents that are missing.
std::vector<std::string> InTreeOrder(std::vector<std::string> paths);

// The rest reads disks: for workers.

std::vector<Subfolder> ReadSubfolders(std::string_view folder, std::stop_token stop = {});

struct ScannedTree {
  std::vector<std::string> folders;  // as InTreeOrder gives them
  bool complete = true;              // false: the user stopped it
};
// All folders of a drive. Links, virtual file systems and drives of their own are shown, not entered. `part`
// gets what is there so far, now and then.
ScannedTree ScanDirTree(std::string_view root, Progress& progress,
                        const std::function<void(std::vector<std::string> folders)>& part = {});
