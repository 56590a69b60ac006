// Copies, moves and links entries. Whatever fails, and wherever the user stops it:
// - The source of a move is deleted only when its copy was flushed to the medium and is still there
//   (guards/moved_sources.h). When the disk fills up, the operation ends: the unfinished copy is removed and
//   its source stays. The files before it are flushed and their sources deleted; where that flush fails,
//   these sources stay, too.
// - An old target stays whole until the new one takes its place, and no half-written file bears its name.
// - "Overwrite all" asks again about what the operation itself has brought, since two sources may have one
//   target name (guards/written_files.h), and about a target that has changed since it was last looked at
//   (target_place.h).
// - While a question is shown, the folders of source and target are held open (guards/seen_folders.h), and so
//   is a file that is copied. The old target file is not: it is looked at again after the answer.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "fileops/job/operation.h"

struct EntryResult {
  CopyResult result = kDone;
  IoError error = 0;   // why a file could not be read or written, when that ended it
  std::string target;  // where the entry is now: the user may have given it another name
};

// Brings one file, link or whole folder to the full path `target`, as `operation.kind` says, and asks all
// that must be asked. A move renames where it can.
EntryResult BringEntry(Operation& operation, const HeldPath& source, std::string_view target);
