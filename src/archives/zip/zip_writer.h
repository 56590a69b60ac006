// Makes and changes ZIP archives. Entries that do not change keep their bytes; new ones are compressed side
// by side and written in the order of the list.
#pragma once

#include "archives/pack/pack_error.h"
#include "archives/pack/pack_request.h"
#include "fileops/job/operation.h"

namespace archives {

// Under the archive's lock. `spanning`: a new archive, over as many removable disks as it needs.
[[nodiscard]] PackError UpdateZipArchive(const PackRequest& request, Operation& operation, bool spanning);

}  // namespace archives
