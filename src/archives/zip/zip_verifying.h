// Reads a ZIP archive that was just written as any reader would.
#pragma once

#include <cstdint>
#include <string_view>
#include <unordered_set>

#include "archives/pack/pack_error.h"
#include "foundation/work/progress.h"

namespace archives {

// Walks the whole directory and decodes the entries whose local headers stand at `locators`.
[[nodiscard]] PackError VerifyZipArchive(std::string_view path,
                                         const std::unordered_set<std::int64_t>& locators,
                                         const std::string& password, Progress& progress);

}  // namespace archives
