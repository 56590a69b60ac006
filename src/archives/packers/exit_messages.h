// What the exit codes of outside packers and the results of plug-ins mean.
#pragma once

#include "foundation/work/operation_host.h"

namespace archives {

enum class Direction { Packing, Unpacking };

// Tells any code but 0. True when the run counts as a success.
bool ShowPackerExitMessage(OperationHost& host, int type, Direction direction, int code);

}  // namespace archives
