// What the exit codes of outside packers and the results of plug-ins mean.
#pragma once

#include "foundation/work/operation_host.h"

namespace archives {

enum class Direction { Packing, Unpacking, Decrypting };  // the last with a password, which may be wrong

// Tells the user what a code other than 0 means. True when the run counts as a success all the same.
bool ShowPackerExitMessage(OperationHost& host, int type, Direction direction, int code);

}  // namespace archives
