// Makes TAR archives: plain, as TGZ, or compressed by a plug-in. Only plain ones can be changed; entries that
// do not change keep their bytes.
#pragma once

#include "archives/pack/pack_error.h"
#include "archives/pack/pack_request.h"
#include "fileops/job/operation.h"

namespace archives {

// Under the archive's lock.
[[nodiscard]] PackError UpdateTarArchive(const PackRequest& request, Operation& operation);

}  // namespace archives
