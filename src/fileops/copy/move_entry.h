// Moves one entry by renaming it, with all its contents.
#pragma once

#include <string>
#include <string_view>

#include "fileops/copy/file_questions.h"

struct MoveOutcome {
  // Empty does not mean "try again" here: the target lies on another volume or is a folder that exists, so
  // the entry must be copied and deleted.
  Ending ending;
  IoError error = 0;
};
MoveOutcome MoveOneFile(Operation& operation, const HeldPath& source, const Entry& entry,
                        std::string& target);
