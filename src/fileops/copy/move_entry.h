// Moves one entry by renaming it.
#pragma once

#include <string>
#include <string_view>

#include "fileops/copy/file_questions.h"

enum class MoveResult {
  Moved,
  MustCopy,  // another volume, or a folder of that name exists: copy and delete instead
  Skipped,
  Stopped,
};
struct MoveOutcome {
  MoveResult result = MoveResult::Moved;
  CopyResult ending = kDone;  // of Skipped and Stopped
  IoError error = 0;
};
MoveOutcome MoveOneFile(Operation& operation, const HeldPath& source, const Entry& entry,
                        std::string& target);
