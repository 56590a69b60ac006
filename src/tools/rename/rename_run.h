// Renames a list of entries by a rule, and takes that back. Both return the renames that they made.
#pragma once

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
  std::vector<Pair> pairs;  // in the order in which they happened

  bool WorksFrom(const Location& shown) const;  // local ones do from anywhere
  std::string Question() const;
  std::string Log() const;
};

// Rows that are done leave the list; of those that failed the caller tells when it shows them. `undo` is
// replaced once the checks are passed.
std::vector<PathChange> RunRenames(const Location& place, std::vector<RenameRow>& rows,
                                   const RenameRule& rule, UndoList& undo, OperationHost& host,
                                   Progress& progress);

// After Cancel the pairs that were not undone stay. `rows` follow their entries.
std::vector<PathChange> UndoRenames(UndoList& undo, std::vector<RenameRow>& rows, OperationHost& host,
                                    Progress& progress);

}  // namespace tools
