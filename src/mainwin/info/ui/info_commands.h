// The commands that tell about an entry, a volume, the machine and the program.
#pragma once

#include "commands/subsystem.h"

class QWidget;

Subsystem InfoCommands(QWidget& window);
