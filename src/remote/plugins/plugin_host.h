// The file-system plug-ins that are in use, their callbacks, and the connections that they have announced. A
// plug-in is loaded when a path first names it. Whatever takes a Progress calls plug-ins, and belongs in a
// worker.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "remote/plugins/plugin_library.h"

namespace fsplugin {

// Loaded, initialised and told the transfer mode. Null: the path names no plug-in that can be used.
std::shared_ptr<PluginLibrary> InitFsPlugin(std::string_view path, Progress& progress, OperationHost* host);
std::shared_ptr<PluginLibrary> LoadedFsPlugin(std::string_view path);  // null while nobody has used it

// The name that it proposes for itself.
LoadResult GetFsPluginRootName(std::string_view library, Progress& progress, std::string& name);
void SendFsTransferMode(Progress& progress, OperationHost* host);  // to all that know another one

bool AnyFsPluginConnected();
// Ends the connection that holds the path, and gives the path of its root; "" when there is none.
std::string DisconnectFsPluginPath(std::string_view path, Progress& progress, OperationHost* host);
void DisconnectAllFsPlugins(Progress& progress, OperationHost* host);
// Disconnects all and forgets them: the next use reads the settings again.
void FreeFsPlugins(Progress& progress, OperationHost* host);

}  // namespace fsplugin
