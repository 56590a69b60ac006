// The texts of the dialog "Properties of packed file".
#pragma once

#include <string>

#include "archives/archive_entry.h"

namespace archives {

struct PackedFileInfo {
  std::string file, packer, size, packedSize = "?", ratio = "?", method = "?", date, time, attributes;
};
PackedFileInfo DescribePackedFile(int type, const ArchiveEntry& entry);

}  // namespace archives
