// Moves one entry by renaming it, with all its contents.
#pragma once

#include <string>
#include <string_view>

#include "fileops/copy/file_questions.h"

struct MoveOutcome {
  // Empty: it lies on another volume, or a folder of that name exists, so copy and delete instead.
  Ending ending;
  IoError error = 0;
};
MoveOutcome MoveOneFile(Operation& operation, const HeldPath& source, const Entry& entry,
                        std::string& target);
