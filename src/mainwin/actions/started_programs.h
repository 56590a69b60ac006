// Programs that the user started from a panel. They may have changed its files, so the panels are read again
// when one of them has ended.
#pragma once

#include <functional>
#include <optional>

#include "platform/errors.h"
#include "platform/process/programs.h"

// A worker calls `start`, which may wait for types, applications and a dead mount. Nothing: it has not
// started, and the user knows why. `commandLine`: its messages go nowhere, so a failure beeps, and a missing
// program is told.
std::optional<Process> StartFromPanel(std::function<IoError(Process* keep)> start, bool commandLine = false);
