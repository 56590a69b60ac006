// Copies, moves and links entries. Whatever fails, and wherever the user stops it:
// - The source of a move is deleted only when its copy was flushed to the medium and is still there. When the
//   disk fills up, it stays, and so do all whose copies were not flushed yet (guards/moved_sources.h).
// - An old target stays whole until the new one takes its place, and no half-written file bears its name.
// - "Overwrite all" spares what the operation itself has brought, since two sources may have one target name
//   (guards/written_files.h), and what was changed after the user's answer (target_place.h).
// - While a question is shown, the folders of source and target are held open (guards/seen_folders.h), and so
//   is a file that is copied. The target file is not: it is looked at again after the answer.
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
