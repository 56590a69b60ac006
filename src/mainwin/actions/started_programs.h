// Programs that the user started from a panel. They may have changed its files, so the panels are read again
// when one of them has ended.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "platform/errors.h"
#include "platform/process/programs.h"

// Calls `start` in a worker, since finding the program reads the desktop's lists and may meet a dead mount.
// An empty result: it has not started, and the user has been told why, with the `program` when it is named
// here. When it fails, the user sees the last lines that it wrote, if it keeps them. `commandLine`: even
// after a long time, and a failure without a word beeps.
std::optional<Process> StartFromPanel(std::function<IoError(Process* keep)> start, bool commandLine = false,
                                      const std::string& program = {});
