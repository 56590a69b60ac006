// What a panel shows of a remote folder.
#pragma once

#include <string>
#include <vector>

#include "panels/model/file_collection.h"

namespace remote {

// "..", all folders, and the files that the panel's filter takes.
std::vector<FileItemPtr> PanelItemsOf(std::vector<FileData> entries, const std::string& filter);

}  // namespace remote
