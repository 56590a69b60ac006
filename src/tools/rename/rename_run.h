// Renames a list of entries by a rule, and takes that back. Both return the renames that they made.
#pragma once

#include "fileops/guards/seen_folders.h"
#include "tools/rename/rename_rule.h"
#include "tools/rename/renamer.h"

namespace tools {

struct UndoList {
  struct Pair {
    FileData entry;  // with its old path
    std::string newName;
    std::string asideFrom = {};  // only where the new name is a temporary one: the name before the run
    std::string NewPath() const;
  };
  Location place;
  std::vector<Pair> pairs;   // in the order in which they happened
  SeenFolders folders = {};  // as the run left them

  bool WorksFrom(const Location& shown) const;  // local ones do from anywhere
  std::string Question() const;
  std::string Log() const;
};

// The folders in which the rows lie. Their drives are not kept in use: the list may stay open for long.
SeenFolders FoldersOf(const std::vector<RenameRow>& rows);

// Rows that are done leave the list; of those that failed the caller tells when it shows them. `undo` is
// replaced once the checks are passed. Nothing is renamed when one of the folders was `seen` as another one.
std::vector<PathChange> RunRenames(const Location& place, std::vector<RenameRow>& rows,
                                   const SeenFolders& seen, const RenameRule& rule, UndoList& undo,
                                   OperationHost& host, Progress& progress);

// The pairs that were not undone stay. `rows` follow their entries.
std::vector<PathChange> UndoRenames(UndoList& undo, std::vector<RenameRow>& rows, OperationHost& host,
                                    Progress& progress);

}  // namespace tools
