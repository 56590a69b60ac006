// The tools as a subsystem.
#pragma once

#include "commands/subsystem.h"

class QWidget;

namespace tools {

Subsystem Tools(QWidget& window);

}  // namespace tools
