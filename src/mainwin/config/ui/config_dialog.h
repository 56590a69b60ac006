// The configuration dialog. Each of its pages has a command that opens it, over the topmost dialog.
#pragma once

#include "commands/subsystem.h"

class TZARVANE;
class UserInput;

namespace config {

Subsystem Configuration(TZARVANE& window, UserInput& input);

}  // namespace config
