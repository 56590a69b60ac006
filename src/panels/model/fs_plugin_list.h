// The file-system plug-ins that the settings list. Their roots stand in the network folder; their host is in
// remote/plugins/.
#pragma once

#include <string>
#include <vector>

#include "panels/model/file_item.h"

constexpr char kFsPluginSection[] = "FileSystemPlugins";

struct FsPluginLine {
  std::string name, library;
};
std::vector<FsPluginLine> ListedFsPlugins();  // none while the interface is restricted
bool FsPluginsConfigured();

bool IsFsPluginRoot(const tfileitem& item);  // in the network folder
