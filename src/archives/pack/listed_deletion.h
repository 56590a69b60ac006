// Deleting what the user chose from a listing, which may be old by the time of the answer.
#pragma once

#include <span>
#include <string>

#include "archives/pack/pack_request.h"
#include "archives/table_of_contents.h"
#include "fileops/job/operation.h"

namespace archives {

// Leaves alone what has changed in the archive since it was `listed`, or has come into a chosen folder, and
// says so.
PackOutcome DeleteListed(PackRequest request, const TableOfContents& listed, Operation& operation);

// Each on a line of its own, after a line break; of many only the first.
std::string FirstNames(std::span<const FileData> entries);

}  // namespace archives
