// Brings entries to where they shall be. Whatever fails and wherever the user stops it: a source is deleted
// only when its copy is on the medium and still there, an old target stays whole until the new one takes its
// place, and nothing half-written bears the name of a target.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "fileops/operation.h"

struct EntryResult {
  CopyResult result = kDone;
  IoError error = 0;   // why a file could not be read or written, when that ended it
  std::string target;  // where the entry is now: the user may have given it another name
};

// Copies, moves or links one file, link or whole folder to the full path `target`, asking all that must be
// asked. A move renames where it can.
EntryResult BringEntry(Operation& operation, const HeldPath& source, std::string_view target);
