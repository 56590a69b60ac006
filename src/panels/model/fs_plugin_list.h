// The file-system plug-ins in the settings file. Each is an entry of the network folder ("\\"); what loads
// and runs them is in remote/plugins/.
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

bool IsFsPluginRoot(const tfileitem& item);  // whether this entry of the network folder is a plug-in
