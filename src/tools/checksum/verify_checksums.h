// Checks the files that checksum files list, and logs each result.
#pragma once

#include <string>
#include <vector>

#include "foundation/work/operation_host.h"
#include "foundation/work/progress.h"
#include "foundation/work/progress_log.h"

namespace tools {

struct Verified {
  int ok = 0, notFound = 0, readErrors = 0;
  std::vector<std::string> wrong;  // paths
  int Errors() const { return notFound + readErrors + static_cast<int>(wrong.size()); }
};

bool IsChecksumFile(std::string_view name);

Verified VerifyChecksums(const std::vector<std::string>& checksumFiles, ProgressLog& log, OperationHost& host,
                         Progress& progress);

}  // namespace tools
