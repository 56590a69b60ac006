// Unpacking and testing through outside programs, in a worker.
#pragma once

#include <vector>

#include "archives/table_of_contents.h"
#include "archives/unpack/unpack.h"

namespace archives {

// `wanted` are the entries of the request or, without any, those that fit its mask. The program has no
// console, so the password must be in the request. It unpacks into an empty folder beside the target: the
// overwrite questions come when it has ended.
UnpackResult::Outcome UnpackWithOutsidePacker(const UnpackRequest& request, const TableOfContents& contents,
                                              const std::vector<const ArchiveEntry*>& wanted,
                                              Operation& operation, EntryTargets& targets);

}  // namespace archives
