// Archives as the program meets them: a kind of place for the panels, and the commands that work on them.
#pragma once

#include "commands/subsystem.h"

class QWidget;

namespace archives {

Subsystem Archives(QWidget& window);

}  // namespace archives
