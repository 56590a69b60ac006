// Copies one file, link, pipe or device, with all questions. The engine (copy_engine.h) calls it for what
// cannot simply be renamed. In a move the source stays until Operation::moved has flushed the copy and
// deletes it.
#pragma once

#include <string_view>

#include "fileops/copy/copy_engine.h"
#include "fileops/copy/target_place.h"

EntryResult CopyOneFile(Operation& operation, const HeldPath& source, std::string_view target);

// The same when the user has already agreed to `place`, for a source that looked like `seen` then. Of a link
// it copies the file that the link names.
EntryResult CopyToPlace(Operation& operation, const HeldPath& source, const Entry& seen,
                        std::string_view target, TargetPlace place);

// x:\nul, which swallows everything.
bool IsNullTarget(std::string_view path);
