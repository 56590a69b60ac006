// The packer plug-ins that [PackerPlugins] in the settings names by extension. The one of line n (from 0) has
// the archive type kFirstPlugin + n; kFirstTarPlugin + n is a TAR archive compressed by it, with a "t" in
// front of the extension. Any thread may ask.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "archives/archive_entry.h"
#include "panels/model/archive_ext.h"

namespace archives {

class PackerPlugin;

constexpr bool IsTarPlugin(int type) {
  return type >= kFirstTarPlugin && type <= kLastPlugin;
}
constexpr int BasePlugin(int type) {
  return IsTarPlugin(type) ? type - kFirstTarPlugin + kFirstPlugin : type;
}

// These load no library.
std::string GetPluginExtension(int type);              // "" when there is no such plug-in
int GetPluginArchiveType(std::string_view extension);  // an exact key wins; kNoArchive when there is none
int GetPluginTypeOfFile(std::string_view path);        // by its extension; the first key of either kind wins
PackerAbility PluginAbilityOf(std::string_view extension);
// To be called after the settings have changed: type numbers may mean other plug-ins then. A library that is
// in use is unloaded when its last call has ended.
void UnloadPackerPlugins();

// These may load one, and belong in a worker.
std::shared_ptr<PackerPlugin> GetPackerPlugin(int type);  // null: it does not load
int GetPackerPluginCaps(int type);                        // PACKER_CAN_CREATE ... of sdk/packer_plugin.h
int DetectPluginArchive(std::string_view path);           // by its contents
// `value` is a path, perhaps behind capabilities and a comma. `fault` tells the user why it is none: the
// words of the system's loader, or the function that is missing.
bool IsPackerPlugin(std::string_view value, std::string* fault = nullptr);
std::string PluginFault(
    int type);  // the same of a registered one; "" when it loads, or `type` is no plug-in's

struct PluginChoice {
  std::string extension;
  int type = kNoArchive, caps = 0;
};
std::vector<PluginChoice> PackerPlugins();  // one for each key

}  // namespace archives
