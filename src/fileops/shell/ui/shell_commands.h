// The commands for the clipboard, the shell folders, permissions, the network and "run as".
#pragma once

#include "commands/subsystem.h"

class QWidget;

namespace shell {
Subsystem ShellCommands(QWidget& window);
}
