// Programs that the user started from a panel. They may have changed its files, so the panels are read again
// when one of them has ended.
#pragma once

#include <functional>
#include <optional>

#include "platform/errors.h"
#include "platform/process/programs.h"

// A worker calls `start`, which may wait for types, applications and a dead mount. Nothing: it has not
// started, and the user knows why. `commandLine`: when it fails, the user sees the last line that it wrote.
std::optional<Process> StartFromPanel(std::function<IoError(Process* keep)> start, bool commandLine = false);
