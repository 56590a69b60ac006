// The door of connections, URL downloads and the queue.
#pragma once

#include "commands/subsystem.h"

namespace remote {

Subsystem Servers();

}  // namespace remote
