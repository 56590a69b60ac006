// The folders of one drive as the rows of an indented tree, for panels and for the folder chooser. The class
// reads no disk: its owner lists folders in a worker and hands them over.
//
//   tree.SetSubfolders(row, ReadSubfolders(tree.FullPath(row)));  // expands the row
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
  // `root` has a final backslash. `folders` are paths below it, sorted by InTreeOrder.
  explicit FolderTree(std::string_view root, std::vector<std::string> folders = {});

  const std::string& Root() const { return root_; }
  int Count() const { return static_cast<int>(rows_.size()); }        // row 0 is the root
  const std::string& Path(int row) const { return rows_[row].path; }  // below the root, "" for itself
  std::string_view Name(int row) const;                               // the last part; the root's is its path
  std::string FullPath(int row) const { return root_ + rows_[row].path; }
  TreeRow TreeRowOf(int row) const;  // how the row is drawn
  int Depth(int row) const { return rows_[row].depth; }
  bool IsExpanded(int row) const { return row + 1 < Count() && rows_[row + 1].depth > rows_[row].depth; }
  int End(int row) const;  // the row after the folder and all that is shown below it

  // The row of a path below the root, or of its nearest folder that is shown.
  int Find(std::string_view path) const;

  // Expands the row to these subfolders. Subfolders that were shown before keep what is shown below them.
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

// These read the disk: call them in a worker.

std::vector<Subfolder> ReadSubfolders(std::string_view folder, std::stop_token stop = {});

struct ScannedTree {
  std::vector<std::string> folders;  // as InTreeOrder gives them
  bool complete = true;              // false: the user stopped it
};
// Lists all folders of a drive, without entering links, virtual file systems and mounts with their own
// letter. Calls `part` now and then with the folders found so far.
ScannedTree ScanDirTree(std::string_view root, Progress& progress,
                        const std::function<void(std::vector<std::string> folders)>& part = {});
