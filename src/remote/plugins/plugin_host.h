// The file-system plug-ins that are in use, their callbacks, and the connections that they have announced. A
// plug-in is loaded when a path first names it. Whatever takes a Progress calls plug-ins, and belongs in a
// worker.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "remote/plugins/plugin_library.h"

namespace fsplugin {

// Loaded, initialised and told the transfer mode. Null: caller.plugin names none that can be used;
// caller.error has the reason.
std::shared_ptr<PluginLibrary> InitFsPlugin(const Caller& caller);
std::shared_ptr<PluginLibrary> LoadedFsPlugin(std::string_view path);  // null while nobody has used it

// The name that it proposes for itself. Returned is what the user is told when it is no such plug-in; "" when
// it is one.
std::string GetFsPluginRootName(std::string_view library, Progress& progress, std::string& name);
void SendFsTransferMode(Progress& progress, OperationHost* host);  // to all that know another one

bool AnyFsPluginConnected();
// Ends the connection that holds the path, and gives the path of its root; "" when there is none.
std::string DisconnectFsPluginPath(std::string_view path, Progress& progress, OperationHost* host);
void DisconnectAllFsPlugins(Progress& progress, OperationHost* host);
// Disconnects all and forgets them: the next use reads the settings again.
void FreeFsPlugins(Progress& progress, OperationHost* host);

}  // namespace fsplugin
