// Unpacking and testing through outside programs, in a worker.
#pragma once

#include <vector>

#include "archives/table_of_contents.h"
#include "archives/unpack/unpack.h"

namespace archives {

// `wanted` are the entries of the request or, without any, those that fit its mask. The request must hold the
// password, as the program has no console. It unpacks into an empty folder beside the target, and when it has
// ended each file is moved to its place, after the overwrite questions.
UnpackResult::Outcome UnpackWithOutsidePacker(const UnpackRequest& request, const TableOfContents& contents,
                                              const std::vector<const ArchiveEntry*>& wanted,
                                              Operation& operation, EntryTargets& targets);

// Whether the program takes the request's password, as far as a small entry tells. Spells it as the archive's
// packer did.
bool OutsidePackerTakesPassword(UnpackRequest& request, const std::vector<const ArchiveEntry*>& wanted,
                                Progress& progress);

}  // namespace archives
