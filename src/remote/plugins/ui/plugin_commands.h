// The door of the file-system plug-ins, and what the main window asks of them besides.
#pragma once

#include "commands/subsystem.h"

namespace fsplugin {

Subsystem Plugins();

void UnloadFsPlugins();    // the next use reads their list again
void SetFsTransferMode();  // after the setting has changed
// Ends the connection that this panel shows, and leads the panels out of it.
void DisconnectPanel(Side side);
void DisconnectAll();

}  // namespace fsplugin
