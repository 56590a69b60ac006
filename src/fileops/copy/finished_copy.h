// What is noted when a copy has its name.
#pragma once

#include <string_view>

#include "fileops/job/operation.h"

// The copy as its volume shows it now. A move deletes the source only while the copy still looks so.
Entry AsVolumeShows(std::string_view target, Entry written);
// Notes the finished copy: comments, flushing, and in a move the source to delete. Gives kDone or kStopped.
CopyResult BookCopy(Operation& operation, CopiedFile file);
