// Reading an archive through its packer plug-in.
#pragma once

#include <memory>

#include "archives/archive.h"

namespace archives {

std::unique_ptr<Archive> OpenPluginArchive(ArchiveFile source);

}  // namespace archives
