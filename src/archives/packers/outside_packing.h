// Changing archives through outside programs. In a worker, under the archive's lock.
#pragma once

#include <string>

#include "archives/archive_entry.h"
#include "archives/pack/pack_error.h"
#include "fileops/job/operation.h"

namespace archives {

// `type` is that of the archive.
[[nodiscard]] PackError PackOutside(int type, const PackRequest& request, Operation& operation);
[[nodiscard]] PackError DeleteOutside(int type, const PackRequest& request, Operation& operation);

std::string NameForPacker(const ArchiveEntry& entry);  // as stored, with "/"

}  // namespace archives
