// F5, F6 and drops, when a plug-in is their source or their target.
#pragma once

#include "commands/file_keys.h"

namespace fsplugin {

void DownloadFromFsPlugin(const FileOrder& order);
void UploadToFsPlugin(const FileOrder& order);
void RenMovInFsPlugin(const FileOrder& order);  // also from one plug-in to another

}  // namespace fsplugin
