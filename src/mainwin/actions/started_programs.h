// Programs that the user started from a panel. They may have changed its files, so the panels are read again
// when one of them has ended.
#pragma once

#include "platform/process/programs.h"

// `commandLine`: its messages went nowhere, so a failure beeps, and a missing program is told.
void RereadWhenEnded(const Process& process, bool commandLine = false);
