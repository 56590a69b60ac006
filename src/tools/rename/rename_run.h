// Renames a list of entries by a rule, and undoes that. Both return the renames that they made, for the
// panels.
//
//   UndoList undo;
//   RunRenames(place, rows, seen, rule, undo, host, progress);
//   if (host.Box({.text = undo.Question(), ...}) == kYes) UndoRenames(undo, rows, host, progress);
#pragma once

#include "fileops/guards/seen_folders.h"
#include "tools/rename/rename_rule.h"
#include "tools/rename/renamer.h"

namespace tools {

struct UndoList {
  struct Pair {
    FileData entry;  // with its old path
    std::string newName;
    std::string nameBeforeRun = {};  // set while the entry waits under a temporary name
    std::string NewPath() const;
  };
  Location place;
  std::vector<Pair> pairs;   // in the order in which they happened
  SeenFolders folders = {};  // as the run left them

  // Whether it can be undone while a panel shows `shown`: on servers only in the same connection.
  bool WorksFrom(const Location& shown) const;
  std::string Question() const;
  std::string Log() const;
};

// The folders in which the rows lie. They are not held open: the window may stay open for long, and a stick
// must come out meanwhile.
SeenFolders FoldersOf(const std::vector<RenameRow>& rows);

// Removes the rows that are done and marks those that failed. Renames nothing when a folder is no longer the
// one in `seen`, or when new names collide. Only when all checks are passed does `undo` lose its old
// contents.
std::vector<PathChange> RunRenames(const Location& place, std::vector<RenameRow>& rows,
                                   const SeenFolders& seen, const RenameRule& rule, UndoList& undo,
                                   OperationHost& host, Progress& progress);

// What cannot be undone stays in `undo`. `rows` get the paths that their entries have now.
std::vector<PathChange> UndoRenames(UndoList& undo, std::vector<RenameRow>& rows, OperationHost& host,
                                    Progress& progress);

}  // namespace tools
